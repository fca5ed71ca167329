#pragma once

#include <QObject>
#include <QPointer>

#include "plim-host/OwnWindows/CommentWindows.h"

namespace plim_host {

class PinPicker;

class CommentWindow : public QObject, public CommentWindows {
 public:
  ~CommentWindow() override;
  void pick(Pick pick) override;
  About ask(const Question& question, std::function<void(const std::string&)> kept) override;

 private:
  QPointer<PinPicker> picker_;
};

}  // namespace plim_host
