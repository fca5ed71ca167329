#pragma once

#include <utility>

#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// Something kept in the server under a number of ours, given back when this ends:
///
///     Resource<xcb_free_pixmap> pixmap(x);
///     xcb_create_pixmap(x, depth, pixmap, window, width, height);
template <auto giveBack>
class Resource {
 public:
  Resource() = default;
  explicit Resource(Connection& connection) : connection_(&connection), number_(xcb_generate_id(connection)) {}
  Resource(Resource&& other) noexcept : connection_(other.connection_), number_(std::exchange(other.number_, 0)) {}
  Resource& operator=(Resource&& other) noexcept {
    std::swap(connection_, other.connection_);
    std::swap(number_, other.number_);
    return *this;
  }
  ~Resource() {
    if (number_) giveBack(*connection_, number_);
  }

  operator uint32_t() const { return number_; }

 private:
  Connection* connection_ = nullptr;  ///< lives longer than this
  uint32_t number_ = 0;
};

using Pixmap = Resource<xcb_free_pixmap>;

}  // namespace Desktop::X11
