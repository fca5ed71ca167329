#pragma once

#include <QObject>
#include <QPointer>

#include "PlimHost/Review/ReviewAlerts.h"

class QDialog;

namespace plim_host {

class ReviewWindows : public QObject, public ReviewAlerts {
 public:
  void show(const ReviewAlert& alert) override;
  void closeCode() override;

 private:
  void open(const ReviewAlert& alert);

  QPointer<QDialog> code_;  // the window with the code while it is there
};

}  // namespace plim_host
