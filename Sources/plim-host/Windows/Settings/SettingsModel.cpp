#include "plim-host/Windows/Settings/SettingsModel.h"

#include <algorithm>

#include "PlimProtocol/Messages/OptionPages.h"

namespace plim_host {
namespace {

using PlimProtocol::OptionPage;
namespace OptionPages = PlimProtocol::OptionPages;

const OptionPages::Page* known(const SettingsShown& state, const std::string& title) {
  const std::vector<OptionPage> pages = state.options.shownPages();
  const auto found = std::ranges::find(pages, title, &OptionPage::title);
  return found == pages.end() ? nullptr : OptionPages::of(*found);
}

}  // namespace

std::optional<std::string> SettingsModel::shown() const {
  const bool waits = !state->options.waiting().empty();
  const std::vector<OptionPage> pages = state->options.shownPages();
  if (page && (*page == first ? waits : std::ranges::find(pages, *page, &OptionPage::title) != pages.end())) {
    return page;
  }
  if (waits) return first;
  return pages.empty() ? std::nullopt : std::optional(pages.front().title);
}

std::vector<PlimProtocol::OptionSection> SettingsModel::sections(const std::string& page) const {
  if (page == first) return {{std::nullopt, state->options.waiting()}};
  return state->options.sections(page);
}

std::string SettingsModel::about(const std::string& page, PlimWords::Lang lang) const {
  if (page == first) return say(PlimWords::phrase("plim가 제대로 돌려면 이것부터 해 주세요."), lang);
  const OptionPages::Page* of = known(*state, page);
  return of ? of->aboutIn(lang) : "";
}

bool SettingsModel::onHistory() const {
  const std::optional<std::string> page = shown();
  const OptionPages::Page* of = page ? known(*state, *page) : nullptr;
  return of && of->key == "history";
}

}  // namespace plim_host
