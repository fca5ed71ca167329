#include "PlimCore/Browser/BrowserErrors.h"

#include <fmt/format.h>

#include <array>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Shared/NobodyToAsk.h"

namespace PlimCore {
namespace {

std::string lost(const std::string& tab, BrowserTabLost::Why why, const std::optional<std::string>& page) {
  constexpr std::string_view reasons[] = {"the plim browser restarted", "it was closed", "its page crashed",
                                          "it was used longest ago, and others needed the room"};
  return fmt::format("tab {} is gone: {}; open_url with app {} opens {}", tab, reasons[static_cast<size_t>(why)],
                     PlimBrowser::app(tab), page ? *page + " again" : "it again");
}

}  // namespace

BrowserTabUnnamed::BrowserTabUnnamed(size_t tabs)
    : AgentError(fmt::format("the plim browser has {} tabs open; name yours with app {}, as tabs lists them", tabs,
                             PlimBrowser::app("<tab>"))) {}

BrowserTabLost::BrowserTabLost(std::string tab, Why why, std::optional<std::string> page)
    : AgentError(lost(tab, why, page)), tab(std::move(tab)), why(why), page(std::move(page)) {}

BrowserBlocked::BrowserBlocked(Block block, End end)
    : AgentError(fmt::format("{} on {}: {}", Base::textOf(block.kind), toldAddress(block.url), end.next())),
      block(std::move(block)),
      end(std::move(end)) {}

std::string_view BrowserBlocked::End::word() const {
  constexpr std::array<std::string_view, 5> words = {"refused", "unfinished", "file_wanted", "looped", "own_chrome"};
  constexpr std::array<std::string_view, 5> plain = {"unanswered", "declined", "closed", "with_person", "nobody"};
  const Plain* end = std::get_if<Plain>(&value);
  return end ? plain[static_cast<size_t>(*end)] : words[value.index()];
}

std::string BrowserBlocked::End::next() const {
  if (const auto* end = std::get_if<Refused>(&value)) {
    return end->reason + "; carry on without this page, or tell the person";
  }
  if (const auto* end = std::get_if<Unfinished>(&value)) {
    return fmt::format("the person did not finish it in {} s; call again to ask again, or carry on elsewhere",
                       Base::text(end->seconds));
  }
  if (const auto* end = std::get_if<FileWanted>(&value)) {
    return fmt::format(
        "the page opened a file chooser: call attach_file with the file's path on this computer{}, leaving element "
        "out, and "
        "the person approves it; a remote agent push_files the file to ~/plim/inbox first. The form "
        "stays as it is",
        end->multiple ? " (or several)" : "");
  }
  if (const auto* end = std::get_if<Looped>(&value)) {
    return fmt::format("it came back {} times after the person's taps; carry on without this page, or tell the person",
                       end->rounds);
  }
  if (const auto* end = std::get_if<OwnChrome>(&value)) {
    return fmt::format("the person chose their own Chrome: carry on in {} on the screen, as they see it", end->app);
  }
  switch (std::get<Plain>(value)) {
    case Plain::unanswered:
      return "the person was asked on their devices and has not answered; call again to ask again, or carry on "
             "elsewhere";
    case Plain::declined:
      return "the person declined; do not retry it on this page";
    case Plain::closed:
      return "the person closed it before it was done; call again to ask again, or carry on elsewhere";
    case Plain::nobody:
      return std::string(nobodyToAsk);
    case Plain::withPerson:
      return "the person has it now; call tabs, which shows with_person until they finish, then go on: the tab's next "
             "result says how it went";
  }
  return {};
}

}  // namespace PlimCore
