#include "Fakes/WebServer.h"

WebServer::WebServer(std::function<Answer(const Request&)> answer, std::optional<System::Identity> identity,
                     const std::string& address, uint16_t port, Upgrade upgrade)
    : scheme_(identity ? "https://" : "http://"),
      answer_(std::move(answer)),
      upgrade_(std::move(upgrade)),
      listener_(address, port, identity) {
  accepting_ = Base::Task("web server", [this] { accept(); });
}

std::vector<WebServer::Request> WebServer::requests() const {
  std::lock_guard hold(lock_);
  return requests_;
}

void WebServer::accept() {
  try {
    while (true) {
      std::shared_ptr<System::Stream> stream = listener_.accept();
      connections_.start([this, stream] { serve(*stream); });
    }
  } catch (const System::NetError&) {
  }
}

void WebServer::serve(System::Stream& stream) {
  try {
    std::optional<Request> request = read(stream);
    if (!request) return;
    {
      std::lock_guard hold(lock_);
      requests_.push_back(*request);
    }
    if (upgrade_ && request->headers.contains("upgrade")) return upgrade_(*request, stream);
    Answer answer = answer_(*request);
    std::string head = "HTTP/1.1 " + std::to_string(answer.status) + " Answer\r\nConnection: close\r\n";
    answer.headers.emplace("Content-Length", std::to_string(answer.body.size()));
    for (const auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
    stream.write(head + "\r\n" + answer.body);
    for (std::string rest; answer.promisesMore && readMore(stream, rest);) {
    }
    stream.finish();
  } catch (const System::NetError&) {
  }
}

std::optional<WebServer::Request> WebServer::read(System::Stream& stream) {
  std::string bytes;
  size_t end = bytes.npos;
  while (end == bytes.npos) {
    if (!readMore(stream, bytes)) return std::nullopt;
    end = bytes.find("\r\n\r\n");
  }
  Request request;
  std::vector<std::string_view> lines = Base::lines(std::string_view(bytes).substr(0, end));
  std::vector<std::string_view> words = Base::words(lines.at(0));
  request.method = words.at(0);
  request.path = words.at(1);
  for (std::string_view line : std::vector(lines.begin() + 1, lines.end())) {
    size_t colon = line.find(':');
    request.headers[Base::lower(line.substr(0, colon))] = Base::trimmed(line.substr(colon + 1));
  }
  size_t length = static_cast<size_t>(Base::wholeNumber(request.headers["content-length"]).value_or(0));
  request.body = bytes.substr(end + 4);
  while (request.body.size() < length) {
    if (!readMore(stream, request.body)) return std::nullopt;
  }
  return request;
}

bool WebServer::readMore(System::Stream& stream, std::string& bytes) {
  char buffer[16384];
  size_t count = stream.read(buffer);
  bytes.append(buffer, count);
  return count > 0;
}
