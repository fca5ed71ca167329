#include "PlimCore/Browser/PlimBrowser.h"

namespace PlimCore {

bool PlimBrowser::names(std::optional<std::string_view> app) { return app == bundleID || tab(app).has_value(); }

std::optional<std::string> PlimBrowser::tab(std::optional<std::string_view> app) {
  size_t from = bundleID.size() + 1;
  if (!app || app->size() <= from || !app->starts_with(bundleID) || (*app)[from - 1] != '/') return std::nullopt;
  return std::string(app->substr(from));
}

std::string PlimBrowser::app(std::string_view tab) { return std::string(bundleID) + "/" + std::string(tab); }

}  // namespace PlimCore
