#include "PlimFill/Import/ImportFile.h"

#include <algorithm>
#include <map>
#include <optional>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/FillPolicy.h"

namespace PlimFill::ImportFile {
namespace {

using Row = std::vector<std::string>;

enum class Column { title, site, account, password, oneTime, note, fields, type };

constexpr std::pair<std::string_view, Column> columnNames[] = {
    {"title", Column::title},
    {"name", Column::title},
    {"url", Column::site},
    {"loginuri", Column::site},
    {"website", Column::site},
    {"uri", Column::site},
    {"urls", Column::site},
    {"username", Column::account},
    {"loginusername", Column::account},
    {"login", Column::account},
    {"email", Column::account},
    {"user", Column::account},
    {"password", Column::password},
    {"loginpassword", Column::password},
    {"otpauth", Column::oneTime},
    {"logintotp", Column::oneTime},
    {"totp", Column::oneTime},
    {"otp", Column::oneTime},
    {"onetimepassword", Column::oneTime},
    {"notes", Column::note},
    {"note", Column::note},
    {"extra", Column::note},
    {"comments", Column::note},
    {"fields", Column::fields},
    {"customfields", Column::fields},
    {"type", Column::type},
};

constexpr std::string_view takenKinds[] = {"", "login", "note", "securenote"};

std::optional<Column> columnOf(std::string_view header) {
  std::string key = Base::lower(header);
  std::erase_if(key, [](char c) { return c == ' ' || c == '_' || c == '-' || c == '\t'; });
  const auto found = std::ranges::find(columnNames, key, [](const auto& each) { return each.first; });
  return found == std::end(columnNames) ? std::nullopt : std::optional(found->second);
}

/// Where each column stands; of two with one meaning the first counts.
using Places = std::map<Column, size_t>;

Places placesIn(const Row& header) {
  Places places;
  for (size_t i = 0; i < header.size(); i++) {
    if (const auto column = columnOf(header[i])) places.emplace(*column, i);
  }
  return places;
}

std::vector<std::string> sitesIn(const std::string& field) {
  const std::string blanks = Base::replaced(field, ",", " ");
  const std::vector<std::string_view> words = Base::words(blanks);
  return {words.begin(), words.end()};
}

void take(const Row& row, const Places& places, int line, ImportRead& into) {
  const auto field = [&](Column column) {
    const auto place = places.find(column);
    return place == places.end() || place->second >= row.size() ? std::string() : row[place->second];
  };
  const auto trimmed = [&](Column column) { return std::string(Base::trimmed(field(column))); };

  const std::string kind = Base::lower(trimmed(Column::type));
  if (std::ranges::find(takenKinds, kind) == std::end(takenKinds)) {
    into.skipped.push_back({line, ImportRead::Skip::OfKind{kind}, ""});
    return;
  }
  std::vector<std::string> notes = {trimmed(Column::note), trimmed(Column::fields)};
  std::erase(notes, "");
  ImportedEntry entry{trimmed(Column::title),
                      trimmed(Column::account),
                      field(Column::password),
                      sitesIn(field(Column::site)),
                      trimmed(Column::oneTime),
                      Base::joined(notes, "\n\n"),
                      line};
  if (entry.password.empty() && entry.oneTime.empty() && entry.note.empty()) {
    into.skipped.push_back({line, ImportRead::Skip::Empty{}, ""});
  } else {
    into.entries.push_back(std::move(entry));
  }
}

/// The columns that hold something, but have no meaning here.
std::vector<std::string> leftOut(const std::vector<Row>& all, const Places& places) {
  std::vector<std::string> names;
  for (size_t at = 0; !all.empty() && at < all.front().size(); at++) {
    const bool isTaken = std::ranges::any_of(places, [&](const auto& each) { return each.second == at; });
    const auto holds = [&](const Row& row) { return at < row.size() && !Base::trimmed(row[at]).empty(); };
    if (!isTaken && std::any_of(all.begin() + 1, all.end(), holds)) names.emplace_back(Base::trimmed(all.front()[at]));
  }
  return names;
}

}  // namespace

ImportRead read(std::string_view bytes, const PlimCore::FillPolicy& policy) {
  using PlimWords::phrase;
  if (bytes.size() > size_t(policy.vaultImportFileMax)) {
    throw Refusal(phrase("파일이 %@ MB보다 커요", policy.vaultImportFileMax / 1'048'576));
  }
  if (!Base::isValidUTF8(bytes)) {
    throw Refusal(phrase("UTF-8 글자 파일이 아니에요. 비밀번호 관리자에서 내보낸 CSV 파일을 골라 주세요"));
  }
  const std::vector<Row> all = rows(bytes);
  const Places places = all.empty() ? Places() : placesIn(all.front());
  if (!places.contains(Column::password) && !places.contains(Column::note)) {
    throw Refusal(phrase("비밀번호나 메모 열이 없어요. 비밀번호 관리자에서 내보낸 CSV 파일인지 봐 주세요"));
  }
  ImportRead read{.source = ImportRead::File{}, .columns = leftOut(all, places)};
  for (size_t i = 1; i < all.size(); i++) take(all[i], places, int(i), read);
  checkCount(read.entries.size(), policy);
  return read;
}

void checkCount(size_t entries, const PlimCore::FillPolicy& policy) {
  if (entries > size_t(policy.vaultItemsMax)) {
    throw Refusal(PlimWords::phrase("항목이 %@개보다 많아요", policy.vaultItemsMax));
  }
}

std::vector<Row> rows(std::string_view text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  std::vector<Row> rows;
  Row row;
  std::string field;
  bool isQuoted = false, wasQuoted = false;
  const auto endField = [&] {
    row.push_back(std::exchange(field, {}));
    wasQuoted = false;
  };
  const auto endRow = [&] {
    endField();
    if (row.size() > 1 || !row.front().empty()) rows.push_back(std::move(row));
    row.clear();
  };
  for (size_t at = 0; at < text.size(); at++) {
    const char c = text[at];
    const char next = at + 1 < text.size() ? text[at + 1] : '\0';
    if (isQuoted) {
      if (c != '"') {
        field += c;
      } else if (next == '"') {
        field += text[++at];
      } else {
        isQuoted = false;
      }
    } else if (c == ',') {
      endField();
    } else if (c == '\r' || c == '\n') {
      if (c == '\r' && next == '\n') at++;
      endRow();
    } else if (c == '"' && field.empty() && !wasQuoted) {
      isQuoted = wasQuoted = true;
    } else {
      field += c;
    }
  }
  if (!field.empty() || !row.empty()) endRow();
  return rows;
}

}  // namespace PlimFill::ImportFile
