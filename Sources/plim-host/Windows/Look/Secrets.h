#pragma once

#include <QLineEdit>
#include <string>

namespace plim_host {

/// Other programs, also those that read the screen aloud, are told no text of this widget. Before it gets one.
void keepSecret(QWidget& widget);

/// A text that only the person reads; they can select it. One that is too long is shortened in the middle until it has
/// the keyboard.
class SecretText : public QLineEdit {
 public:
  explicit SecretText(const std::string& text);

 protected:
  void paintEvent(QPaintEvent* event) override;
};

}  // namespace plim_host
