#pragma once

#include <QPointer>

#include "PlimHost/Owner/OwnerWindows.h"

namespace plim_host {

class PasswordDialog;

class OwnerPrompt : public QObject, public OwnerWindows {
 public:
  void askPassword(const OwnerQuestion& question, Answer answer) override;
  void closePassword() override;
  void alert(const std::string& message, const std::string& details) override;

 private:
  QPointer<PasswordDialog> asking_;
  bool isAsking_ = false;  // until the question is over, although the person may have closed the window
};

}  // namespace plim_host
