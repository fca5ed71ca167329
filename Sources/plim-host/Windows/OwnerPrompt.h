#pragma once

#include <QObject>
#include <QPointer>

#include "PlimHost/Owner/OwnerWindows.h"

class QDialog;

namespace plim_host {

class OwnerPrompt : public QObject, public OwnerWindows {
 public:
  void askPassword(const OwnerQuestion& question, Answer answer) override;
  void closePassword() override;
  void alert(const std::string& message, const std::string& details) override;

 private:
  QPointer<QDialog> asking_;
};

}  // namespace plim_host
