#include "PlimHost/Reader/PageScripts.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Pattern.h"
#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Input/Input.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Input/KeyCodes.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Surroundings.h"

namespace plim_host {
namespace {

using PlimCore::Action;

bool isTools(std::string_view page) {
  constexpr std::string_view all[] = {"devtools:",        "chrome-devtools:", "chrome://devtools",
                                      "chrome://inspect", "about:devtools",   "about:debugging"};
  return std::ranges::any_of(all, [&](std::string_view each) { return page.starts_with(each); });
}

/// What the browser keeps for the person lies there in the clear, a press away, and can be written to a file. An
/// extension runs its scripts in all pages, and so does a search engine whose address is one. What pages may do is
/// chosen there too, and whose word the browser takes for what a site is, also by switches for experiments. Its logs
/// hold what the person sends, and hear.
bool isKeeping(std::string_view page) {
  constexpr std::string_view all[] = {"chrome://password-manager",
                                      "chrome://settings/passwords",
                                      "chrome://settings/payments",
                                      "about:logins",
                                      "chrome://extensions",
                                      "edge://extensions",
                                      "about:addons",
                                      "about:config",
                                      "chrome://settings/content",
                                      "chrome://settings/search",
                                      "chrome://certificate-manager",
                                      "chrome://settings/security",
                                      "chrome://net-export",
                                      "chrome://tracing",
                                      "chrome://flags",
                                      "about:preferences#connectionSecurity",
                                      "about:preferences#managePayments",
                                      "about:logging",
                                      "chrome://browser/content/browser.xhtml",
                                      "chrome://formautofill/content/editCreditCard",
                                      "chrome://formautofill/content/manageCreditCards",
                                      "chrome://pippki/"};
  static const Base::Pattern logs("^(chrome|edge)://[a-z-]+-internals(/|$)");
  return logs.isIn(page) || std::ranges::any_of(all, [&](std::string_view each) { return page.starts_with(each); });
}

/// Whether the window is Firefox' own question for which sites a certificate speaks, or one like it.
bool asksForTrust(AXReader& reader, const Action& action, const Desktop::Element& on) {
  if (PlimCore::meaningOf(action).cancels) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  return accessibility.pageAddress(accessibility.windowAround(on)).value.starts_with("chrome://pippki/");
}

/// An address that is a script, also behind the name of its bookmark, as the address bar writes it.
bool holdsScript(std::string_view text) {
  return isScript(text) || Base::lower(std::string(text)).find(" javascript:") != std::string::npos;
}

/// Whether the step presses what it is aimed at.
bool presses(const Action& action) { return action.as<Action::Click>() || PlimCore::meaningOf(action).presses; }

/// The same for what need not be a press: a space or a line end that is typed presses a button, and so does a drag that
/// ends where it began.
bool mayPress(const Action& action) {
  const Action::Type* type = action.as<Action::Type>();
  return presses(action) || action.as<Action::Drag>() ||
         (type && type->text.find_first_of(" \r\n") != std::string::npos);
}

/// Whether the step chooses a bookmark that is a script. Of those in the side panel nobody tells where they lead.
bool choosesScript(AXReader& reader, const Action& action, const Desktop::Element& on,
                   const std::optional<std::string>& page) {
  if (!presses(action)) return false;
  const Desktop::Properties its = reader.accessibility().read(on);
  if (its.role == "AXTextField") return false;
  return isScript(its.description) || (its.role == "AXRow" && holdsScript(its.title)) ||
         (page && page->starts_with("chrome://bookmarks-side-panel"));
}

/// Whether the step may let a page read the clipboard: it would take apart what others copied, without any paste.
bool givesClipboard(AXReader& reader, const Desktop::Element& on) {
  constexpr std::string_view names[] = {
      "clipboard", "클립보드", "zwischenablage", "presse-papiers", "appunti", "portapapeles", "área de transferência",
      "schowk",    "klembord", "urklipp",        "utklipp",        "udklip",  "буфер",        "クリップボード",
      "剪贴板",    "剪貼簿"};
  const std::vector<std::string> words = wordsOfBox(reader, on);
  return std::ranges::any_of(words, [&](const std::string& text) {
    const std::string folded = Base::folded(text);
    return std::ranges::any_of(names, [&](std::string_view each) { return folded.find(each) != folded.npos; });
  });
}

bool names(const std::vector<std::string>& parts, std::initializer_list<std::string_view> all) {
  return std::ranges::any_of(parts, [&](std::string_view part) {
    return std::ranges::any_of(all, [&](std::string_view each) { return part.starts_with(each); });
  });
}

/// Whether the box is one in which the person lets a page have something: a picture of the screen, what the microphone
/// hears, the clipboard.
bool letsPage(const std::vector<std::string>& box) {
  return names(box,
               {"DesktopMediaPicker", "PermissionPrompt", "PermissionToggleRow", "ContentSettingBubble", "webRTC-"});
}

/// Whether the step may press a button of such a box from elsewhere: Firefox takes letters with Alt for them, wherever
/// the keyboard is.
bool letsPageByKey(AXReader& reader, const Action& action, const Desktop::Element& on) {
  const Action::Key* key = action.as<Action::Key>();
  if (!key || !(KeyCodes::modifiers(key->combo.modifiers) & Desktop::Modifier::option)) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::vector<Desktop::Element> parts = accessibility.children(accessibility.windowAround(on)).value;
  return std::ranges::any_of(parts, [&](const auto& each) { return letsPage(accessibility.boxNames(each)); });
}

/// Whether the step may take a payment card that the browser offers for a field: each page that asks would have it.
bool takesCard(AXReader& reader, const Action& action, const Desktop::Element& on) {
  static const Base::Pattern card("•[^0-9]*[0-9]{4}");
  const Action::Type* type = action.as<Action::Type>();
  const Action::Click* click = action.as<Action::Click>();
  const bool isTab = PlimCore::meaningOf(action).leavesField || (type && type->text.find('\t') != std::string::npos);
  if (!isTab && !mayPress(action)) return false;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const auto holdsCard = [&](const Desktop::Element& list) {
    const Desktop::Matches rows = accessibility.search({list}, "•", 10, 1);
    return std::ranges::any_of(accessibility.read(rows.elements),
                               [&](const auto& row) { return card.isIn(row.title); });
  };
  std::vector<Desktop::Element> lists = openLists(reader, on, "AXList");
  if (click) {
    const PlimCore::Target::Point* at = click->at.point();
    const auto frame = at ? std::nullopt : accessibility.read(on).frame;
    if (!at && !frame) return false;
    const Desktop::Point point = at ? Desktop::Point{at->x, at->y} : frame->center();
    std::erase_if(lists, [&](const Desktop::Element& list) {
      const auto its = accessibility.read(list).frame;
      return its && !its->contains(point);
    });
  }
  return std::ranges::any_of(lists, holdsCard);
}

/// Whether the step drops something of a page on the browser itself: a link becomes a bookmark there.
bool dropsLink(AXReader& reader, const Action& action, const std::vector<Desktop::Element>& fields) {
  if (!action.as<Action::Drag>() || fields.size() < 2) return false;
  return isOfWeb(pageOf(reader, fields[fields.size() - 2])) && !pageOf(reader, fields.back());
}

}  // namespace

bool isBrowser(AXReader& reader, const Desktop::Element& element) {
  constexpr std::string_view names[] = {"chrom", "firefox", "brave", "edge", "opera", "vivaldi", "epiphany"};
  const std::string app = "." + Base::lower(reader.owner(element).id);
  return std::ranges::any_of(names, [&](std::string_view each) {
    const size_t at = app.find(each);  // "edge" is none in "ledger"
    return at != app.npos && !Base::ASCII::isLetter(app[at - 1]);
  });
}

bool isOfWeb(const std::optional<std::string>& page) {
  return page && (page->starts_with("http:") || page->starts_with("https:"));
}

bool isScript(std::string_view address) {
  std::string plain;  // as browsers read it
  std::ranges::copy_if(address, std::back_inserter(plain), [](char each) { return each < 0 || each > ' '; });
  return Base::lower(plain.substr(0, 11)) == "javascript:";
}

void refuseScripts(AXReader& reader, const Action& action, const PlimCore::KeyMeaning& meaning,
                   const std::vector<Desktop::Element>& fields, const std::vector<std::string>& left) {
  const Desktop::Element& on = fields.back();
  if (!isBrowser(reader, on)) return;
  const std::optional<std::string> page = pageOf(reader, on);
  if (meaning.opensTools || (page && isTools(*page))) {
    throw PlimCore::AgentError(
        "the developer tools of the person's own browser are not for agents: scripts there read all that pages hold. "
        "Nothing was done; plim.browser is yours");
  }
  const std::vector<std::string> box =  // in which the step may press something
      !page && mayPress(action) ? reader.accessibility().boxNames(on) : std::vector<std::string>();
  const bool isKept = page ? isKeeping(*page) && !meaning.leavesPage
                           : names(box, {"ManagePasswords"}) || asksForTrust(reader, action, on);
  if (isKept) {
    throw PlimCore::AgentError(
        "what the person's own browser keeps for them, as passwords, extensions, search engines and certificates, and "
        "its logs are not for agents. Nothing was done; sign_in and hand_over put in what you need");
  }
  if (letsPage(box) || letsPageByKey(reader, action, on)) {
    throw PlimCore::AgentError(
        "what a page of the person's own browser may have, as the screen, the microphone or the clipboard, is theirs "
        "to allow: leave with escape. Nothing was done");
  }
  if (std::ranges::any_of(left, holdsScript)) {
    throw PlimCore::AgentError(
        "the field with the keyboard holds an address that is a script, which agents neither run nor keep in the "
        "person's own browser: empty it first, or press escape. Nothing was done");
  }
  if (dropsLink(reader, action, fields)) {
    throw PlimCore::AgentError(
        "what a page shows is not dropped on the person's browser itself, where a link becomes a bookmark: type its "
        "address. Nothing was done");
  }
  if (takesCard(reader, action, on)) {
    throw PlimCore::AgentError(
        "the browser offers a payment card of the person's there, which agents give to no page: press escape first. "
        "Nothing was done; hand_over asks them for it");
  }
  if (isOfWeb(page)) return;
  if (presses(action) && givesClipboard(reader, on)) {
    throw PlimCore::AgentError(
        "agents let no page of the person's own browser read the clipboard: leave with escape. Nothing was done");
  }
  const Action::Type* type = action.as<Action::Type>();
  const std::string held = type ? reader.accessibility().read(on).value.value_or("") : "";
  const bool isTyped = type && (isScript(type->text) || isScript(held + type->text));
  if (isTyped || choosesScript(reader, action, on, page)) {
    throw PlimCore::AgentError(
        "that address is a script, or a bookmark that may be one, which agents do not run in the person's own browser. "
        "Nothing was done");
  }
}

}  // namespace plim_host
