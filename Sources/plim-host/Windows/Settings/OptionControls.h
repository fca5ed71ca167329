#pragma once

#include <QRadioButton>

#include "plim-host/Windows/Settings/OptionRow.h"

namespace plim_host {

/// A value that is a sentence. It stands below the title, where it wraps; any other is part of the control.
std::optional<std::string> sentenceOf(const PlimProtocol::HostOption& option);

/// The person picks one of the choices. Where it wants that they are asked first.
void choose(const PlimProtocol::HostOption& option, const std::string& id, OptionRows& rows);

/// The control at the end of a row; what shows its choices as cards has none.
QWidget* optionControl(const PlimProtocol::HostOption& option, OptionRows& rows);

/// One of several choices, with what it means.
class ChoiceCard : public QRadioButton {
 public:
  ChoiceCard(const PlimProtocol::HostOption::Choice& choice, bool chosen, std::function<void()> picked);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;
  bool hitButton(const QPoint& at) const override { return rect().contains(at); }
};

}  // namespace plim_host
