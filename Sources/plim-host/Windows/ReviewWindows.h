#pragma once

#include <QObject>
#include <QPointer>

#include "PlimHost/Review/ReviewAlerts.h"

class QDialog;

namespace plim_host {

class ReviewWindows : public QObject, public ReviewAlerts {
 public:
  void show(const ReviewAlert& alert) override;
  void ask(const ReviewAlert& question, const std::string& yes, std::function<void(bool)> answered) override;
  void closeCode() override;

 private:
  void takeCodesPlace(QDialog* shown);

  QPointer<QDialog> code_;  // the window with the code, or the question behind it, while it is there
};

}  // namespace plim_host
