#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>

#include "System/Loop.h"
#include "System/UDP/UDPSocket.h"

/// What lies between a phone's QUIC and the network: a socket towards the host that can be cut off or replaced while
/// the link knows nothing of it.
class PhoneWay {
 public:
  explicit PhoneWay(System::Address host) : host_(std::move(host)) {
    loop_.ask([this] {
      loop_.watch(inside_.descriptor(), [this] { fromPhone(); });
      open();
      return true;
    });
  }

  /// Where the phone's QUIC finds the host, on 127.0.0.1.
  uint16_t port() const { return inside_.port(); }

  /// Nothing passes any more, as when the phone's battery is empty.
  void cut() {
    loop_.ask([this] {
      close();
      return true;
    });
  }
  /// Datagrams are lost both ways for as long as it holds.
  void hold(bool holds) { holds_ = holds; }
  /// The phone goes on from another address.
  void move() {
    loop_.ask([this] {
      auto before = std::move(outside_);
      loop_.forget(before->descriptor());
      open();
      return true;
    });
  }

 private:
  void open() {
    outside_.emplace("0.0.0.0", 0);
    loop_.watch(outside_->descriptor(), [this] {
      outside_->receiveSome([this](const auto& packet) {
        if (quic_ && !holds_) inside_.send(packet.data, *quic_);
      });
    });
  }
  void close() {
    if (outside_) loop_.forget(outside_->descriptor());
    outside_.reset();
  }
  void fromPhone() {
    inside_.receiveSome([this](const auto& packet) {
      quic_ = packet.from;
      if (outside_ && !holds_) outside_->send(packet.data, host_);
    });
  }

  const System::Address host_;
  std::atomic<bool> holds_ = false;
  System::UDPSocket inside_{"127.0.0.1", 0};
  std::optional<System::UDPSocket> outside_;  // the loop's, as what follows
  std::optional<System::Address> quic_;
  System::Loop loop_{"phone way"};
};
