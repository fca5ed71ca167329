#pragma once

#include <QLineEdit>
#include <string>

namespace plim_host {

/// Other programs, also those that read the screen aloud, are told no text of this widget but its name: what it is for.
/// Before it gets one.
void keepSecret(QWidget& widget);
/// The same for a password, which shows as dots: Qt would tell each letter as it is typed.
void keepPassword(QLineEdit& field);

/// Onto the clipboard, marked so that no clipboard history keeps it, and gone after some seconds unless something else
/// was copied since.
void copySecret(const std::string& text, double clears);

/// A text that only the person reads; they can select it, which tells other programs nothing, and copy it as a secret.
/// One that is too long is shortened in the middle until it has the keyboard.
class SecretText : public QLineEdit {
 public:
  SecretText(const std::string& text, double clears);

 protected:
  void paintEvent(QPaintEvent*) override;
  void keyPressEvent(QKeyEvent*) override;
  void mouseReleaseEvent(QMouseEvent*) override {}  // it would put what is selected on a clipboard of its own

 private:
  const double clears_;
};

}  // namespace plim_host
