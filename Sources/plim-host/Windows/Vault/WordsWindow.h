#pragma once

#include <QDialog>

#include "PlimHost/VaultDesk/VaultWindows.h"

class QLineEdit;
class QPlainTextEdit;
class QVBoxLayout;

namespace plim_host {

class MacActionStyle;

/// The window in which the words of the shared vault are shown and typed. It goes from page to page; each button
/// answers with what is in the fields.
class WordsWindow : public QDialog {
 public:
  WordsWindow();
  void turn(const VaultPage& page, VaultWindows::Told told);

 private:
  QWidget* pageOf(const VaultPage& page);
  void addFields(QVBoxLayout& content, const VaultPage& page);
  std::string entryOf(const VaultPage& page) const;
  QLineEdit* field(const std::string& name, const std::string& text);
  QLayout* bottomOf(const VaultPage& page);
  void follow();
  void answer(bool next) const;
  void leave();
  void done(int result) override;

  QWidget* page_ = nullptr;
  VaultWindows::Told told_;
  size_t wanted_ = 0;
  std::vector<std::function<QString()>> typed_;
  QWidget* first_ = nullptr;
  MacActionStyle* next_ = nullptr;
};

}  // namespace plim_host
