#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Roles.h"

namespace Desktop {

/// What was read of one element.
struct Reading {
  Element element;
  Properties properties;
  uint32_t role = 0;  ///< as the bus numbers it
  States states;
  bool shown = false;  ///< false for what is on no screen, such as the items of a closed menu
  double area = 0;     ///< the room that it takes, as its program counts, also without a place
  std::vector<Element> children;
  /// The page of a hidden tab, or what scrolls it. Only the outermost: in the tab in front, what is scrolled out of
  /// sight looks the same.
  bool isHiddenPage = false;
  bool isEye = false;      ///< the button that shows a password which Chromium keeps, and which stands before it
  bool isPopover = false;  ///< where names are read, and its program tells it
  int64_t unread = 0;      ///< how many children it has beside those; of a long list all, for the caller to choose from
};

/// How much is read.
enum class Detail {
  glance,    ///< role, states and whether it is shown
  contents,  ///< also values, the words of texts, and the children; of elements that are not shown no more than a
             ///< glance
  walk,      ///< what an outline needs, and the children; of elements that are not shown no more than a glance
  full,      ///< all properties, no children
};

/// Reads an element with as few questions as its kind allows and hands it to `done`, from within the conversation's
/// `step`. Frames come as the program gives them.
void read(Conversation& conversation, const Element& element, Detail detail, std::function<void(Reading&)> done);

/// The habits of a program's toolkit, for which it is asked once.
const Habits& habitsOf(Conversation& conversation, const Element& element);

}  // namespace Desktop
