#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimBrowserEngine/Reading/DrawnText.h"
#include "PlimBrowserEngine/Reading/PageSigns.h"
#include "PlimCore/Outline/AXNode.h"

namespace PlimBrowserEngine {

/// A node as the browser names it: the session of the frame's process, and its number there.
struct PageNode {
  std::string session;
  int64_t number = 0;
  auto operator<=>(const PageNode&) const = default;
};

/// A document that a frame shows. The numbers of nodes count in it alone: another one may begin anew with them.
struct PageDocument {
  std::string frame;
  std::string loader;   ///< no other document has the same
  std::string address;  ///< one without an address of its own has that of the page around it
};
using PageDocuments = std::map<std::string, std::shared_ptr<const PageDocument>, std::less<>>;  // by their frames

/// What a process of the browser showed of a page: the answer to DOMSnapshot.captureSnapshot, asked with
/// `PageTree::styles`. The first part is the page's own, others are frames that live in processes of their own.
struct PagePart {
  std::string session;
  Base::JSON snapshot;
  PageNode owner;  ///< the element that holds the frame
};

struct PageElement {
  PageNode node;
  std::shared_ptr<const PageDocument> document;  ///< missing for one that came while the page was read
  size_t likeness = 0;                           ///< the same for elements of one role and name
  PageSign sign = {};
  struct Place {
    int part = 0, document = 0, element = -1;
    bool operator==(const Place&) const = default;
  };
  Place place = {};  ///< in the snapshot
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

/// A title, or what a page calls an element, as an outline has it: in one line, and no longer than anybody reads.
std::string collapsed(std::string_view text);

/// A page as an outline reads it: only what a person can see of it, with closed shadow trees and all frames.
struct PageTree {
  PlimCore::AXNode root;
  std::vector<PageElement> elements;  ///< by their handles; the first has 1
  std::string title;
  bool truncated = false;
  std::vector<PageNode> silent;  ///< elements of the page's own making that may have told the browser what they are
  std::vector<DrawnText> drawn;  ///< all texts with their places on the page, when these are wanted

  static Base::JSON::Array styles();

  /// `secrets` are the fields that held a password once; those found now are added.
  static PageTree read(const std::vector<PagePart>& parts, const PageDocuments& documents, const PageNode& focused,
                       std::set<PageNode>& secrets, const SaidRoles& said = {}, bool wantsDrawn = false);
};

}  // namespace PlimBrowserEngine
