#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"
#include "PlimCore/Outline/AXSnapshot.h"
#include "PlimCore/Shared/WebOrigin.h"

namespace PlimBrowserEngine {

/// An element of a page as the scripts of its frame have it.
struct PageObject {
  std::string session;
  std::string id;       ///< holds as long as its document
  std::string address;  ///< of the document that it is in

  /// Missing for one that is no web page.
  std::optional<PlimCore::WebOrigin> site() const;
};

/// The page has drawn the element anew since it was found: it has to be found again. Nothing was done.
struct ElementGone : PlimCore::TargetError {
  ElementGone() : TargetError(Kind::stale, "the page draws it anew all the time") {}
};

/// Reads pages, and finds the elements again that agents name by what was read. Any thread.
class PageReader {
 public:
  PageReader(Tabs& tabs, const PlimCore::BrowserPolicy& policy) : tabs_(tabs), policy_(policy) {}

  PlimCore::AXSnapshot read(const std::string& tab);
  /// The page as it is now, without ids for agents; `wantsDrawn`: with the places of its texts.
  PageTree tree(const std::string& tab, bool wantsDrawn = false);
  void forget(const std::string& snapshot);
  /// Whether a very large page was read since this was asked last.
  bool tookMuch() { return tookMuch_.exchange(false); }

  struct Found {
    std::string tab;
    PageObject object;
    PageNode node;
    Base::JSON sign = {};    ///< for `saysStill` in the scripts that act on it
    std::string frame = {};  ///< that it is in
  };
  /// The element of an outline, as long as it means what it meant there. One that its page has drawn anew, or
  /// elsewhere, is found by what it says and where it stands, on the same site alone. Throws TargetError.
  Found find(const std::string& element);
  /// The tab that the snapshot of an element shows. Throws TargetError.
  std::string tabOf(const std::string& element);

  /// What has the keyboard, in whichever frame or shadow tree; missing when nothing has.
  std::optional<PageObject> focused(const std::string& tab);
  /// The file field that waits for a file; missing when none does any more.
  std::optional<PageObject> waiting(const std::string& tab);
  /// The address of the tab's page.
  std::string address(const std::string& tab);
  /// One element as an outline tells it.
  std::optional<PlimCore::AXNode> describe(const std::string& tab, const PageObject& object);

  /// The frame that the element is in, as the browser names it; empty when it is gone.
  std::string frameOf(const PageObject& object);
  /// The element that holds a frame, in the page of that session; missing when it is gone.
  std::optional<PageObject> holderOf(const std::string& session, const std::string& frame);

  /// The element that a function of JavaScript answers with when it is called on this one; missing for none.
  std::optional<PageNode> other(const PageObject& object, std::string_view function, Base::JSON::Array arguments);
  /// A field of a page as its scripts have it; missing when it is gone.
  std::optional<PageObject> object(const PageNode& node);
  /// The same for scripts that the page's own do not reach.
  std::optional<PageObject> apart(const Found& element);
  PageNode nodeOf(const PageObject& object);
  /// Calls a function of JavaScript on the element; its answer.
  Base::JSON run(const PageObject& object, std::string_view function, Base::JSON::Array arguments = {});

 private:
  struct Kept {
    std::string tab;
    std::shared_ptr<const std::vector<PageElement>> page;
    size_t index;  ///< in the page

    const PageElement& element() const { return (*page)[index]; }
  };

  /// Waits for the viewer of a document that is no page, and tells the agent how to read it.
  bool waitForViewer(const std::string& tab);
  /// Waits a moment for what the scripts of a new page draw, unless its outline has `isShown` something. Whether it
  /// shows anything now; missing when nothing more is to come.
  std::optional<bool> waitForWords(const std::string& tab, bool isShown);
  /// Asks the browser what elements are that say nothing in their page.
  SaidRoles ask(const std::vector<PageNode>& silent);
  Kept kept(const std::string& element);
  std::optional<PageElement> again(const Kept& lost);
  /// The node as scripts have it, whether or not its page shows it still. `world`: of scripts that are not the page's.
  std::optional<PageObject> named(const PageNode& node, std::optional<int64_t> world = {});
  /// What an element says in its page, where its reading has it otherwise.
  using Differs = std::optional<std::pair<PageNode, Base::JSON>>;
  /// Missing when the page has it no more, or has it say something else. `before` is for one that was read just now:
  /// what differs for a second time in the same way is only read differently, and not changed since.
  std::optional<Found> resolved(const std::string& tab, const PageElement& element, Differs* before);

  Tabs& tabs_;
  const PlimCore::BrowserPolicy& policy_;
  std::atomic<bool> tookMuch_ = false;
};

}  // namespace PlimBrowserEngine
