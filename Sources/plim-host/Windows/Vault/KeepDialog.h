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

/// The form for what the person types into the vault. It stays until that is kept, and its fields are emptied when it
/// closes.
class KeepDialog : public QDialog {
 public:
  explicit KeepDialog(std::shared_ptr<const KeepForm> form);

 private:
  QLineEdit* field(const std::string& text, const char* placeholder, bool isSecret);
  QCheckBox* box(const char* title);
  void layOut(QGridLayout& grid);
  KeepTyped typed() const;
  void follow();
  void fit();
  void keep();
  void send(const VaultCommand& keeping);
  void wait(bool isSent);
  void reject() override;
  void done(int result) override;

  const std::shared_ptr<const KeepForm> form_;
  KeepTyped::Kind chosen_;
  Segments* kind_ = nullptr;
  QLineEdit *name_, *account_, *value_, *sites_, *oneTime_;
  QCheckBox *thisHostOnly_, *dropsOneTime_;
  QPlainTextEdit* note_;
  QLabel *valueLabel_, *nameHint_, *valueHint_, *sitesHint_, *oneTimeHint_;
  MacActionStyle *keep_ = nullptr, *cancel_ = nullptr;
  QLabel* problem_ = nullptr;
  bool isSent_ = false;  ///< the host is keeping it

  using Kinds = std::set<KeepTyped::Kind>;
  struct Row {
    QWidget *label, *control;
    Kinds kinds;  ///< of which it is a field
    int gap;      ///< the grid's row above it that parts it from others, or -1
  };
  std::vector<Row> rows_;
  QWidget *fields_ = nullptr, *page_ = nullptr;
  QGridLayout* grid_ = nullptr;
};

}  // namespace plim_host
