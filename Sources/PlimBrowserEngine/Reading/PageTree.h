#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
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

/// What an element has told the browser alone, and its accessibility tree tells.
struct SaidRole {
  std::string role;  ///< "checkbox", as pages write it
  std::string name;
  std::optional<std::string> value;
  std::string state;
  bool disabled = false, selected = false;
};
using SaidRoles = std::map<PageNode, SaidRole>;

/// A page as an outline reads it: only what a person can see of it, with closed shadow trees and all frames.
struct PageTree {
  PlimCore::AXNode root;
  std::vector<PageElement> elements;  ///< by their handles; the first has 1
  std::string title;
  bool truncated = false;
  std::vector<PageNode> silent;  ///< elements of the page's own making that may have told the browser what they are

  static Base::JSON::Array styles();

  /// `secrets` are the fields that held a password once; those found now are added.
  static PageTree read(const std::vector<PagePart>& parts, const PageNode& focused, std::set<PageNode>& secrets,
                       const SaidRoles& said = {});
};

}  // namespace PlimBrowserEngine
