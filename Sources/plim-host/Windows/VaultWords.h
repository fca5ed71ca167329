#pragma once

#include <QObject>
#include <QPointer>

#include "PlimHost/VaultDesk/VaultWindows.h"

class QDialog;

namespace plim_host {

class VaultWords : public QObject, public VaultWindows {
 public:
  void show(const VaultPage& page, Told told) override;

 private:
  QPointer<QDialog> shown_;
};

}  // namespace plim_host
