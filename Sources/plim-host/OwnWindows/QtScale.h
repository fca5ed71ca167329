#pragma once

namespace plim_host {

/// Our windows are as large as the desktop's others when Qt begins while this lives.
class QtScale {
 public:
  QtScale();
  ~QtScale();
  QtScale(const QtScale&) = delete;

 private:
  bool isSet_ = false;
};

}  // namespace plim_host
