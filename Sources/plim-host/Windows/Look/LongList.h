#pragma once

#include <QScrollArea>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace plim_host {

/// A scrolling column of any length: only what is near its visible part exists.
class LongList : public QScrollArea {
 public:
  struct Item {
    std::string key;      ///< the same as long as it stands for the same thing
    bool changed = true;  ///< false: what was made for this key still shows the right thing
    int above = 0;        ///< free room over it
    int height = 50;      ///< a guess, until it was made
    std::function<QWidget*()> make;
  };

  /// What it holds gets no wider than `widest`, margins included, and stands at the left.
  explicit LongList(QMargins margins, int widest = QWIDGETSIZE_MAX);

  /// In place of what it held. What the person looks at stays where it is, and the keyboard with the same control: in
  /// what is made anew for a key, the one with the same object name; after something that is gone, with the next.
  void hold(std::vector<Item> items);
  void toTop();
  /// Gives each row the height that it wants by now.
  void refit();
  /// Goes to the thing and gives it the keyboard.
  void focus(const std::string& key);

 protected:
  void resizeEvent(QResizeEvent*) override;
  void scrollContentsBy(int dx, int dy) override;
  /// In the order in which things stand, whenever they were made.
  bool focusNextPrevChild(bool next) override;

 private:
  struct Place {
    Item item;
    int top = 0, height = 0;
    QWidget* made = nullptr;
  };
  /// What stays where it is on the screen while heights become known.
  struct Anchor {
    std::string key;
    int offset = 0;
  };

  /// What has the keyboard.
  struct Focused {
    std::string key;
    QString name;  ///< of the control
    size_t at;
  };

  std::optional<Focused> focusedPlace() const;
  void focusAgain(const Focused& before);
  int innerWidth() const;
  std::optional<Anchor> anchor() const;
  void keep(const std::optional<Anchor>& anchor);
  /// Gives everything its place from the heights as they are known.
  void place();
  /// Makes what is near the visible part, and lets go of what is far away.
  void fill();
  bool makeNear(int from, int to);
  void order() const;
  void make(Place& place);
  void measure(Place& place) const;

  const QMargins margins_;
  const int widest_;
  QWidget* const content_;
  std::vector<Place> places_;
  bool filling_ = false;
};

}  // namespace plim_host
