#pragma once

#include <QPoint>

#include "plim-host/OwnWindows/MenuWindows.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Rest.h"

class QLineEdit;

namespace plim_host {

class MacActionStyle;

/// A question in the panel. It lives as long as the question does, so what the person types there stays. While it has
/// just come or moved it takes no press: that was meant for what stood there before. Readers of the screen speak it
/// when it comes, and say with each of its buttons what that answers.
class QuestionCard : public Card {
 public:
  using Answer = std::function<void(const MenuPage::Question&, int64_t button, const std::string& typed)>;
  QuestionCard(const MenuPage::Question& question, int width, Answer answer);

  const MenuPage::Question& question() const { return question_; }
  /// Looks where in its window it is now. `byPerson`: they moved it themselves.
  void placed(bool byPerson);
  /// It has just come or moved.
  void rest() { rest_->begin(); }

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void showEvent(QShowEvent* event) override;
  bool eventFilter(QObject* of, QEvent* event) override;

 private:
  class LongText;

  void addTexts(QVBoxLayout& to, int width);
  void allowOnceRead();
  void press(int64_t button);
  void outline(bool hasKeys);
  QWidget* answers(int width);

  const MenuPage::Question question_;
  const Answer answer_;
  QLineEdit* typed_ = nullptr;
  std::vector<LongText*> long_;
  QWidget* unread_ = nullptr;             ///< tells that one of them has to be read first
  std::vector<MacActionStyle*> buttons_;  ///< the first declines
  Rest* rest_ = nullptr;
  QPoint place_;
};

}  // namespace plim_host
