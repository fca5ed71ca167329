#include "plim-host/Windows/Texts.h"

namespace plim_host {
namespace {

constexpr int textWidth = 380;

}  // namespace

QLabel* label(const std::string& text) {
  auto* label = new QLabel(QString::fromStdString(text));
  label->setTextFormat(Qt::PlainText);
  label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
  label->setFocusPolicy(Qt::ClickFocus);
  return label;
}

QLabel* paragraph(const std::string& text) {
  QLabel* wrapped = label(text);
  wrapped->setWordWrap(true);
  wrapped->setFixedSize(textWidth, wrapped->heightForWidth(textWidth));
  return wrapped;
}

}  // namespace plim_host
