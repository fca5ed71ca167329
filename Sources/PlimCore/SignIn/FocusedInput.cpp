#include "PlimCore/SignIn/FocusedInput.h"

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimCore {
namespace {

constexpr std::string_view inFrame = "frame ";

std::optional<std::string> hostIn(const std::string& address) {
  const std::optional<Base::URL> url = Base::URL::parse(address);
  return url ? url->host : std::nullopt;
}

}  // namespace

FieldFocus fieldFocusOf(const std::optional<std::string>& role, const std::optional<std::string>& subrole) {
  if (role == "AXSecureTextField" || subrole == "AXSecureTextField") return FieldFocus::password;
  const bool takesText = role == "AXTextField" || role == "AXTextArea" || role == "AXComboBox";
  return takesText ? FieldFocus::text : FieldFocus::other;
}

std::optional<PlimWords::Phrase> fillRefusal(const std::optional<std::string>& role,
                                             const std::optional<std::string>& subrole) {
  if (!role) return PlimWords::phrase("Mac에서 글자를 넣을 칸을 먼저 눌러 주세요");
  if (fieldFocusOf(role, subrole) != FieldFocus::other) return std::nullopt;
  return PlimWords::phrase("포커스된 곳이 글자 칸이 아니에요. 넣을 칸을 먼저 눌러 주세요");
}

std::optional<FocusedInput> FocusedInput::of(std::string_view answer) {
  answer.remove_prefix(std::min(answer.find_first_not_of(' '), answer.size()));
  const size_t space = std::min(answer.find(' '), answer.size());
  const std::optional<FieldFocus> kind = Base::fromText<FieldFocus>(answer.substr(0, space));
  if (!kind) return std::nullopt;
  return FocusedInput{*kind, Base::wholeNumber(answer.substr(std::min(space + 1, answer.size())))};
}

std::optional<std::string> FocusFrame::address(std::string_view answer) {
  if (!answer.starts_with(inFrame)) return std::nullopt;
  return std::string(answer.substr(inFrame.size()));
}

std::vector<std::string> FocusFrame::matching(const std::string& address,
                                              const std::map<std::string, std::string>& frames) {
  std::vector<std::string> same, sisters;
  const std::optional<std::string> host = hostIn(address);
  for (const auto& [id, its] : frames) {
    if (its == address) same.push_back(id);
    if (host && hostIn(its) == host) sisters.push_back(id);
  }
  return same.empty() ? sisters : same;
}

}  // namespace PlimCore
