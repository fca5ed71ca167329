#pragma once

#include <QVBoxLayout>
#include <functional>
#include <string>

#include "plim-host/Windows/Look/Controls.h"

class QDialog;

namespace plim_host {

struct Question {
  std::string text;
  std::string details;
  std::string yes, no;  ///< the buttons; without `no` there is only one
  bool dangerous = false;
};

/// Asks in a dialog before `over` (or before everything) and returns at once: nothing waits for the person. `confirmed`
/// is called only for `yes`.
void ask(QWidget* over, const Question& question, std::function<void()> confirmed);

/// Asks, before a dialog goes that the person wrote in, whether that may be lost. What they answer with is `text`,
/// `yes` and `no` of the question; `left` closes the dialog.
void askToDiscard(QDialog& written, const Question& question, std::function<void()> left);

/// The last row of a dialog: the button that does its job, which Return presses too, and the one that leaves it.
struct DialogButtons {
  MacActionStyle *yes, *no;  ///< `no` is null without a text
};
DialogButtons addButtons(QVBoxLayout& content, const std::string& yes, std::function<void()> done,
                         const std::string& no, std::function<void()> left);

}  // namespace plim_host
