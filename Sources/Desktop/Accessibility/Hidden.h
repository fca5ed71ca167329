#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Accessibility/Element.h"

namespace Desktop {

/// What other programs show and agents do not read. Any thread; times are of the monotonic clock.
class Hidden {
 public:
  /// Where an element lies. A program may make it anew, as when a password is shown.
  struct Place {
    Element parent;
    size_t number = 0;
  };

  /// An element that reads as a password field.
  struct Concealed {
    double since = 0;
    std::optional<double> goneAt = {};  ///< when it was found gone
    std::optional<Place> place = {};
    bool isPart = false;    ///< of a text that is concealed, so that its name tells of it too
    bool hasParts = false;  ///< other elements lie in it
  };
  using AllConcealed = std::unordered_map<Element, Concealed>;
  bool concealed(const Element& element) const;
  bool isPart(const Element& concealed) const;
  void conceal(const Element& element, Concealed how);
  void noteGone(const Element& concealed);
  AllConcealed concealedIn(const std::string& program) const;
  std::vector<std::string> concealing() const;  ///< the programs that have any

  /// A field for a password, of which agents read nothing later either, when it shows what it holds. Unlike with what
  /// is concealed nothing else in its program is hidden for it.
  void notePassword(const Element& element, std::optional<Place> place);
  bool wasPassword(const Element& element) const;

  /// Whether a field shows dots though its program calls it a plain one, as far as it told. It may change.
  void noteDots(const Element& field, bool showsDots);
  bool showsDots(const Element& field) const;

  /// To be told what lies in an element: what was made anew in place of a hidden one is hidden too.
  void noteChildren(const Element& parent, const std::vector<Element>& children);

  /// A text that is concealed once it has changed in some way, up to a time.
  struct Watched {
    std::function<bool(const std::string& text)> isOpen;
    double until = 0;
  };
  void watch(const Element& element, Watched how);
  std::vector<std::pair<Element, Watched>> watchedIn(const std::string& program) const;

  /// A time in which a process copied what is concealed, though it stood where it can be read.
  struct Copying {
    int32_t pid = 0;
    double from = 0, to = 0;
  };
  void noteCopying(Copying copying);
  /// That program, which was this process, has ended. What it copied stays.
  void leave(const std::string& program, int32_t pid);
  bool copied(int32_t pid, double at) const;

 private:
  struct Book {
    AllConcealed concealed;
    std::unordered_map<Element, std::optional<Place>> passwords;
    std::unordered_set<Element> dotted;
    std::unordered_map<Element, Watched> watched;
  };

  const Concealed* find(const Element& concealed) const HOLDING(monitor_);

  mutable Base::Monitor monitor_;
  std::map<std::string, Book> books_ GUARDED_BY(monitor_);  // by program
  std::deque<Copying> copying_ GUARDED_BY(monitor_);        // the newest last
};

}  // namespace Desktop
