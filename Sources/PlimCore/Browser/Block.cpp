#include "PlimCore/Browser/Block.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Browser/LeavingPage.h"

namespace PlimCore {
namespace {

using Base::JSON;

std::string textAt(const JSON& json, std::string_view key) { return json.textAt(key).value_or(""); }

std::optional<BlockEvent> dialog(const JSON& event, std::string_view, std::string_view page) {
  std::string url = textAt(event, "url");
  if (url.empty()) url = page;
  bool leaves = textAt(event, "type") == "beforeunload";
  return BlockEvent{{BlockKind::dialog, url, leaves ? std::string(LeavingPage::question) : textAt(event, "message")},
                    {}};
}

std::optional<BlockEvent> download(const JSON& event, std::string_view, std::string_view) {
  return BlockEvent{{BlockKind::download, textAt(event, "url"), textAt(event, "suggestedFilename")},
                    textAt(event, "guid")};
}

std::optional<BlockEvent> upload(const JSON& event, std::string_view, std::string_view page) {
  const JSON* field = event["backendNodeId"];
  std::optional<double> node = field ? field->number() : std::nullopt;
  bool several = textAt(event, "mode") == "selectMultiple";
  return BlockEvent{{BlockKind::upload, std::string(page), several ? "multiple" : ""},
                    node ? std::optional(Base::text(*node)) : std::nullopt};
}

std::optional<BlockEvent> popup(const JSON& event, std::string_view target, std::string_view page) {
  const JSON* info = event["targetInfo"];
  if (!info || textAt(*info, "type") != "page" || textAt(*info, "openerId") != target) return std::nullopt;
  return BlockEvent{{BlockKind::popup, std::string(page), textAt(*info, "url")}, textAt(*info, "targetId")};
}

JSON parsed(std::string_view body) {
  try {
    return JSON::parse(body);
  } catch (const Base::JSONError&) {
    return {};
  }
}

std::string_view wordOf(AskChoice::Kind kind) {
  constexpr std::array<std::string_view, 8> words = {"answer",  "live", "show",  "ownChrome",
                                                     "decline", "done", "enter", "back"};
  return words[static_cast<size_t>(kind)];
}

}  // namespace

namespace {

/// Whether a word of the parameter's name says that its value lets somebody in.
bool namesKey(std::string_view name) {
  constexpr std::string_view words[] = {"code", "token",   "auth",  "secret",    "pass",      "password",  "pwd",
                                        "sig",  "sid",     "state", "nonce",     "otp",       "jwt",       "ticket",
                                        "key",  "session", "hash",  "signature", "assertion", "credential"};
  const std::string lower = Base::lower(name);
  std::string word;
  for (size_t i = 0; i <= lower.size(); i++) {
    const bool isLetter = i < lower.size() && std::isalpha(static_cast<unsigned char>(lower[i]));
    if (isLetter) {
      word += lower[i];
      continue;
    }
    if (std::ranges::find(words, word) != std::end(words)) return true;
    word.clear();
  }
  constexpr std::string_view ends[] = {"token",   "secret",    "password",  "apikey",
                                       "authkey", "accesskey", "sessionid", "signature"};
  return std::ranges::any_of(ends, [&](std::string_view end) { return lower.ends_with(end); });
}

/// Long runs of letters and digits without a word in them.
bool looksLikeKey(std::string_view text, size_t longest) {
  size_t run = 0, digits = 0;
  for (size_t i = 0; i <= text.size(); i++) {
    const auto each = i < text.size() ? static_cast<unsigned char>(text[i]) : static_cast<unsigned char>(' ');
    if (std::isalnum(each)) {
      run++;
      digits += std::isdigit(each) != 0;
      continue;
    }
    if (run >= longest && digits > 0 && digits < run) return true;
    run = digits = 0;
  }
  return false;
}

/// "a=1&code=…"
std::string toldParameters(std::string_view text) {
  std::string told;
  for (std::string_view pair : Base::split(text, '&', true)) {
    const size_t equals = std::min(pair.find('='), pair.size());
    const std::string_view value = pair.substr(std::min(equals + 1, pair.size()));
    const std::string_view alone = equals == pair.size() ? pair : std::string_view();
    const bool hidden = !value.empty() && (namesKey(pair.substr(0, equals)) || looksLikeKey(value, 16));
    if (!told.empty()) told += '&';
    if (hidden) {
      told.append(pair.substr(0, equals + 1)).append("…");
    } else {
      told += !alone.empty() && looksLikeKey(alone, 16) ? std::string_view("…") : pair;
    }
  }
  return told;
}

}  // namespace

std::string toldAddress(const std::string& address) {
  if (address.starts_with("file:")) return address;
  const std::string plain = plainAddress(address);
  std::string told;
  // A path names things too, so that only what is clearly a key is left out of it.
  for (std::string_view part : Base::split(plain, '/', true)) {
    const size_t at = told == "http://" || told == "https://" ? part.rfind('@') : std::string_view::npos;
    if (at != std::string_view::npos) part.remove_prefix(at + 1);
    const bool hasBoth =
        std::ranges::any_of(part, [](char c) { return std::isupper(static_cast<unsigned char>(c)); }) &&
        std::ranges::any_of(part, [](char c) { return std::islower(static_cast<unsigned char>(c)); });
    told.append(hasBoth && looksLikeKey(part, 20) ? std::string_view("…") : part).append("/");
  }
  told.pop_back();
  const size_t hash = std::min(address.find('#'), address.size());
  const std::string_view whole = address;
  if (plain.size() < hash) told += "?" + toldParameters(whole.substr(plain.size() + 1, hash - plain.size() - 1));
  if (hash < address.size()) told += "#" + toldParameters(whole.substr(hash + 1));
  return told;
}

std::string plainAddress(const std::string& address) { return address.substr(0, address.find_first_of("?#")); }

std::string Block::site() const {
  std::optional<Base::URL> address = Base::URL::parse(url);
  return address && address->host && !address->host->empty() ? *address->host : url;
}

std::optional<BlockEvent> BlockEvent::read(std::string_view method, std::string_view body, std::string_view target,
                                           std::string_view page) {
  using Read = std::optional<BlockEvent> (*)(const JSON&, std::string_view, std::string_view);
  constexpr std::pair<std::string_view, Read> events[] = {{"Page.javascriptDialogOpening", dialog},
                                                          {"Browser.downloadWillBegin", download},
                                                          {"Page.fileChooserOpened", upload},
                                                          {"Target.targetCreated", popup}};
  for (const auto& [name, read] : events) {
    if (name == method) return read(parsed(body), target, page);
  }
  return std::nullopt;
}

std::string Way::text() const {
  return std::visit(
      Base::ByKind{[](PageAnswer answer) { return "answer(" + std::string(Base::textOf(answer)) + ")"; },
                   [](const Refuse& refuse) { return "refuse(" + refuse.reason + ")"; },
                   [](const FileFromAgent&) { return std::string("fileFromAgent"); },
                   [](const AskPerson& ask) {
                     std::vector<std::string_view> words;
                     for (const AskChoice& choice : ask.choices) {
                       words.push_back(choice.answer ? Base::textOf(*choice.answer) : wordOf(choice.kind));
                     }
                     return "askPerson(" + Base::joined(words, ", ") + ")";
                   }},
      value);
}

}  // namespace PlimCore
