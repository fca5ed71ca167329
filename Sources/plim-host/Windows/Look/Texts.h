#pragma once

#include <QLabel>
#include <string>
#include <string_view>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

inline QString toQt(std::string_view text) { return QString::fromUtf8(text.data(), qsizetype(text.size())); }

/// How a text looks; sizes in pixels of an ordinary screen.
struct Type {
  int pixels = 13;
  QRgb color = Shade::text;
  int weight = QFont::Normal;
  bool fixed = false;  ///< each letter as wide as the others
};

/// The text as it is, whoever wrote it, on one line; the person can select and copy it.
QLabel* label(const std::string& text, const Type& type = {});
/// The same over as many lines as the room for it needs.
QLabel* wrapped(const std::string& text, const Type& type = {});
/// The same over no more than so many lines; the whole text shows while the pointer rests on it.
QLabel* wrapped(const std::string& text, const Type& type, int lines);
/// The same as wide as a dialog is.
QLabel* paragraph(const std::string& text);
/// Gives that another text, and the height that it needs.
void setParagraph(QLabel& paragraph, const std::string& text);

/// The person cannot select it, and the keyboard passes it by.
QLabel* plain(QLabel* text);

void setType(QWidget& widget, const Type& type);

/// A label that shortens its text in the middle when there is too little room.
class ShortenedLabel : public QLabel {
 public:
  explicit ShortenedLabel(const std::string& text, const Type& type = {}, Qt::TextElideMode where = Qt::ElideMiddle);
  QSize minimumSizeHint() const override { return {0, QLabel::minimumSizeHint().height()}; }

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const Qt::TextElideMode where_;
};

/// The same for a text that the person can select and copy; `strong` is a part of it that stands out.
class FittedLabel : public QLabel {
 public:
  explicit FittedLabel(const std::string& text, const Type& type = {}, const std::string& strong = {});
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void resizeEvent(QResizeEvent*) override;

 private:
  const QString whole_, strong_;
};

}  // namespace plim_host
