#pragma once

#include <QWidget>
#include <functional>
#include <string>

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

}  // namespace plim_host
