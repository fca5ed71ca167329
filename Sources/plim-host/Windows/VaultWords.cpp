#include "plim-host/Windows/VaultWords.h"

#include <QDialog>
#include <QFontDatabase>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int wordColumns = 4;

QLayout* grid(const std::vector<std::string>& words) {
  auto* grid = new QGridLayout;
  for (int at = 0; at < int(words.size()); at++) {
    QLabel* word = label(std::to_string(at + 1) + "  " + words[size_t(at)]);
    word->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    grid->addWidget(word, at / wordColumns, at % wordColumns);
  }
  return grid;
}

/// A page with its fields; each button answers with what is in them.
class Page : public QDialog {
 public:
  Page(const VaultPage& page, VaultWindows::Told told) : wanted_(int(page.typed)), told_(std::move(told)) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(QString::fromStdString(page.window));
    setWindowFlag(Qt::WindowStaysOnTopHint);
    auto* column = new QVBoxLayout(this);
    QLabel* heading = label(page.heading);
    QFont font = heading->font();
    font.setBold(true);
    heading->setFont(font);
    column->addWidget(heading);
    column->addWidget(paragraph(page.said));
    if (!page.words.empty()) column->addLayout(grid(page.words));
    for (const std::string& each : page.fields) {
      auto* row = new QHBoxLayout;
      row->addWidget(label(each));
      row->addWidget(field(""));
      column->addLayout(row);
    }
    if (page.typed > 0) column->addWidget(field(page.entry));
    if (!page.problem.empty()) column->addWidget(paragraph(page.problem));
    addButtons(*column, page);
    follow();
    if (!fields_.empty()) fields_.front()->setFocus();
  }

 private:
  QLineEdit* field(const std::string& text) {
    auto* field = new QLineEdit(QString::fromStdString(text));
    field->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    connect(field, &QLineEdit::textChanged, this, &Page::follow);
    fields_.push_back(field);
    return field;
  }

  void addButtons(QVBoxLayout& column, const VaultPage& page) {
    auto* row = new QHBoxLayout;
    row->addStretch();
    auto add = [&](const std::string& title, auto pressed) {
      if (title.empty()) return static_cast<QPushButton*>(nullptr);
      auto* button = new QPushButton(QString::fromStdString(title));
      button->setAutoDefault(false);
      connect(button, &QPushButton::clicked, this, pressed);
      row->addWidget(button);
      return button;
    };
    add(page.close, [this] { close(); });
    add(page.back, [this] { answer(false); });
    next_ = add(page.next, [this] { answer(true); });
    if (next_) next_->setDefault(true);
    column.addLayout(row);
  }

  /// The next page waits for all words.
  void follow() {
    if (!next_) return;
    bool complete = true;
    for (const QLineEdit* each : fields_) {
      const auto words = each->text().simplified().split(' ', Qt::SkipEmptyParts).size();
      complete = complete && (wanted_ > 0 ? words == wanted_ : words > 0);
    }
    next_->setEnabled(complete);
  }

  void answer(bool next) const {
    VaultWindows::Answer answer{next, {}};
    for (const QLineEdit* each : fields_) answer.typed.push_back(each->text().toStdString());
    told_(answer);
  }

  void done(int result) override {
    QDialog::done(result);
    told_(std::nullopt);
  }

  const int wanted_;
  VaultWindows::Told told_;
  std::vector<QLineEdit*> fields_;
  QPushButton* next_ = nullptr;
};

}  // namespace

void VaultWords::show(const VaultPage& page, Told told) {
  later(this, [this, page, told = std::move(told)] {
    if (shown_) shown_->close();
    shown_ = new Page(page, told);
    bringToFront(*shown_);
  });
}

}  // namespace plim_host
