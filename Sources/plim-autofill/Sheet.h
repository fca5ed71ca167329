#pragma once

#include <QDialog>
#include <functional>
#include <optional>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimFill/Fill/FillRequest.h"
#include "PlimWords/Phrase.h"

class QLabel;
class QListWidget;
class QListWidgetItem;
class QPushButton;
class QVBoxLayout;

namespace plim_autofill {

/// The window in which the person chooses what is filled in. It closes once the host has answered, or at a cancel.
class Sheet : public QDialog {
 public:
  Sheet(PlimFill::FillRequest request, PlimWords::Lang language);
  ~Sheet() override;

  struct Excluded {};
  /// What to hand on; missing when the person cancelled.
  const std::optional<std::variant<PlimFill::FillReply, Excluded>>& answer() const { return answer_; }

 private:
  /// Waits for the host on a thread of its own; `done` gets what it gave back in the window, or `failed` why not.
  template <class Work, class Done>
  void ask(Work work, Done done, std::function<void(const std::string&)> failed);
  void show(const PlimFill::FillRequest::Start& start);
  void offer(const PlimFill::FillRequest::Offer& offer);
  void offerSaving(const std::optional<std::string>& home);
  void fail(const std::string& why);
  void finish(std::function<PlimFill::FillReply()> get);
  void replace(QWidget* content);
  void tell(QLabel* text);
  QLabel* label(const std::string& text) const;
  std::string said(std::string_view text) const;

  const PlimFill::FillRequest request_;
  const PlimWords::Lang language_;
  QVBoxLayout* column_;
  QWidget* content_ = nullptr;
  QLabel* note_;
  std::optional<std::variant<PlimFill::FillReply, Excluded>> answer_;
  Base::Task asking_;  // ends first
};

}  // namespace plim_autofill
