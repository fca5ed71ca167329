#include "PlimMCP/Runner/Observer.h"

#include "PlimCore/Browser/BrowserErrors.h"

namespace PlimMCP {
namespace {

constexpr const char* noBrowser = "this host has no plim browser";

}  // namespace

Capture Observer::browserShot(const std::string&) { throw PlimCore::BrowserUnavailable(noBrowser); }

std::vector<PlimCore::BrowserTabInfo> Observer::browserTabs(const std::optional<std::string>&) {
  throw PlimCore::BrowserUnavailable(noBrowser);
}

std::optional<std::string> Observer::chromeTab(const ChromeWish&) {
  throw PlimCore::BrowserUnavailable("this host has no plim extension in the person's Chrome");
}

std::optional<std::string> Observer::browserHandOver(PlimCore::BlockKind, const std::string&, const std::string&) {
  throw PlimCore::BrowserUnavailable(noBrowser);
}

std::optional<PlimCore::FieldFocus> Observer::fieldFocused(const std::string& app) {
  std::optional<PlimCore::FocusedInput> input = focusedInput(app);
  return input ? std::optional(input->kind) : std::nullopt;
}

std::optional<bool> Observer::passwordFocused(const std::string& app) {
  tryField(std::nullopt, app);
  std::optional<PlimCore::FieldFocus> focus = fieldFocused(app);
  return focus ? std::optional(*focus == PlimCore::FieldFocus::password) : std::nullopt;
}

}  // namespace PlimMCP
