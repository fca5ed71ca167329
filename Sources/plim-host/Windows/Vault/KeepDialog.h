#pragma once

#include <QCheckBox>
#include <QDialog>
#include <QPlainTextEdit>

#include "PlimHost/VaultDesk/KeepForm.h"
#include "plim-host/Windows/Look/Controls.h"

class QGridLayout;
class QLabel;
class QLineEdit;

namespace plim_host {

/// The form for what the person types into the vault. Its fields are emptied when it closes.
class KeepDialog : public QDialog {
 public:
  explicit KeepDialog(std::shared_ptr<const KeepForm> form);

 private:
  QLineEdit* field(const std::string& text, const char* placeholder, bool isSecret);
  QCheckBox* box(const char* title);
  void layOut(QGridLayout& grid);
  KeepTyped typed() const;
  void follow();
  void keep();
  void done(int result) override;

  const std::shared_ptr<const KeepForm> form_;
  KeepTyped::Kind chosen_;
  Segments* kind_ = nullptr;
  QLineEdit *name_, *account_, *value_, *sites_, *oneTime_;
  QCheckBox *thisHostOnly_, *dropsOneTime_;
  QPlainTextEdit* note_;
  QLabel *valueLabel_, *nameHint_, *valueHint_, *sitesHint_, *oneTimeHint_;
  MacActionStyle* keep_ = nullptr;
};

}  // namespace plim_host
