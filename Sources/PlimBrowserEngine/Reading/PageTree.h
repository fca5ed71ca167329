#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimCore/Outline/AXNode.h"

namespace PlimBrowserEngine {

/// A node as the browser names it: the session of the frame's process, and its number there.
struct PageNode {
  std::string session;
  int64_t number = 0;
  auto operator<=>(const PageNode&) const = default;
};

/// What a process of the browser showed of a page: the answer to DOMSnapshot.captureSnapshot, asked with
/// `PageTree::styles`. The first part is the page's own, others are frames that live in processes of their own.
struct PagePart {
  std::string session;
  Base::JSON snapshot;
  PageNode owner;  ///< the element that holds the frame
};

/// An element with the address of the document that it is in; a frame without an address of its own has its page's.
struct PageElement {
  PageNode node;
  std::shared_ptr<const std::string> address;
  size_t likeness = 0;  ///< the same for elements of one role and name
};

/// A page as an outline reads it: only what a person can see of it, with closed shadow trees and all frames.
struct PageTree {
  PlimCore::AXNode root;
  std::vector<PageElement> elements;  ///< by their handles; the first has 1
  std::string title;
  bool truncated = false;

  static Base::JSON::Array styles();

  /// `secrets` are the fields that held a password once; those found now are added.
  static PageTree read(const std::vector<PagePart>& parts, const PageNode& focused, std::set<PageNode>& secrets);
};

}  // namespace PlimBrowserEngine
