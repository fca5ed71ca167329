#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "Desktop/Accessibility/Conversation.h"
#include "Desktop/Accessibility/Ground.h"
#include "Desktop/Accessibility/Popovers.h"
#include "Desktop/Geometry.h"
#include "Desktop/Windows/Windows.h"

namespace Desktop {

/// The window that an element lies in.
Element windowAround(Conversation& conversation, Element element);
/// Whether that window is closed, though its program keeps it, and would take a press: GTK 4 alone does.
bool isInClosedWindow(Conversation& conversation, Element element);

/// Brings together where programs say that their elements are and where the desktop has their windows. Lists both once:
/// for one reading.
class Places {
 public:
  Places(Conversation& conversation, Windows& windows) : conversation_(conversation), windows_(windows) {}

  /// To be called before other questions to the programs of these elements: what this asks is under way beside them.
  void ask(const std::vector<Element>& elements);

  /// Which of the desktop's windows a window element is. The bus has no word for it: the process, the place and the
  /// title tell.
  std::optional<uint32_t> windowOf(const Element& window);
  /// The open menus and lists of choices of a program that it does not count among its windows, the newest first.
  std::vector<Element> openMenus(const Element& application);

  /// Where the open popovers and menus of a program lie, each a window of its own; of GTK 4 and 2 alone, which do not
  /// tell it themselves.
  std::vector<Rectangle> popupsOf(const Element& element);

  /// How its program counts places; missing when that cannot be told.
  std::optional<Ground> groundOf(const Element& element);
  /// A place on the screen; missing when there is none, or it cannot be told. That of a window is known also where its
  /// program tells none.
  std::optional<Rectangle> onScreen(const Element& element, const std::optional<Rectangle>& told);

  /// The innermost element at a place.
  Reply<std::optional<Element>> at(const Element& application, Point point);

 private:
  /// A window of the desktop, with and without its title bar and borders.
  struct Listed {
    const Window* window;
    Rectangle frame, content;
  };
  struct Found {
    std::optional<uint32_t> number;
    std::optional<Ground> ground;
    std::optional<Rectangle> frame;  ///< on the screen, of one whose program tells none
  };
  /// What a program tells of a window.
  struct Told {
    std::string title;
    std::optional<Rectangle> frame;
  };
  struct Program {
    std::vector<Element> listed;  ///< its windows as it lists them, until they are known
    std::vector<Told> told;
    bool isKnown = false;
    std::unordered_map<Element, Found> windows;
    std::optional<Ground> ground;  ///< of all of its windows, where they have one
  };

  /// An element on the way from another one to its window.
  struct Level {
    Laid its;
    std::optional<Element> above;
  };

  const Level& levelOf(const Element& element);
  std::optional<Ground> groundOfWindow(const Element& element);
  Program& programOf(const Element& element);
  void ask(const Element& window, Told& told);
  void look(Program& program, const std::vector<Element>& windows);
  void find(Program& program, const std::vector<Element>& windows, std::vector<Told> told);
  std::optional<Rectangle> firstFrameIn(const Element& window);
  Found match(const Told& told, const std::vector<Listed>& listed, const Habits& habits);
  std::vector<Listed> listed(int32_t pid);
  std::optional<Ground> onBackground(const Rectangle& told, const Habits& habits);
  const std::vector<Window>& all();

  Conversation& conversation_;
  Windows& windows_;
  std::optional<std::vector<Window>> all_;
  std::map<std::string, Program> programs_;  ///< by their names on the bus
  std::unordered_map<Element, Level> levels_;
};

}  // namespace Desktop
