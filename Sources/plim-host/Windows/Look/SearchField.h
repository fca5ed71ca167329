#pragma once

#include <QLineEdit>
#include <string>

namespace plim_host {

/// Where the person narrows what a window lists; `what` stands in it while it is empty. Ctrl+F leads there.
class SearchField : public QLineEdit {
 public:
  explicit SearchField(const std::string& what);
};

}  // namespace plim_host
