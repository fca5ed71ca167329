#include "PlimMCP/Door/HTTPRequest.h"

#include <gtest/gtest.h>

#include "PlimMCP/Door/HTTPDoor.h"

using namespace PlimMCP;

namespace {

constexpr size_t fileLimit = 67'108'864;

/// The outcome in one text: "incomplete", "bad: " and the reason, or method, path, length header and body.
std::string outcome(std::string_view bytes) {
  HTTPRequest::Parse parse = HTTPRequest::parse(bytes, HTTPLimits::body, fileLimit);
  if (std::holds_alternative<HTTPRequest::Incomplete>(parse)) return "incomplete";
  if (auto* bad = std::get_if<HTTPRequest::Bad>(&parse)) return "bad: " + bad->reason;
  const auto& request = std::get<HTTPRequest>(parse);
  std::string text = request.method + "|" + request.path + "|" + request.body;
  for (const auto& [name, value] : request.headers) text += "|" + name + "=" + value;
  return text;
}

TEST(HTTPRequest, ReadsWhatItShouldAndRefusesTheRest) {
  std::string notRequest = "bad: not an HTTP/1 request", line = "bad: bad header line",
              length = "bad: bad Content-Length";
  const std::string chunked = "POST /mcp HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n", chunk = "bad: bad chunk",
                    coding = "bad: this transfer coding is not supported", both = "bad: bad transfer coding",
                    head = "|transfer-encoding=chunked";
  struct Case {
    std::string bytes, outcome;
  };
  for (const auto& [bytes, expected] : std::vector<Case>{
           {"", "incomplete"},
           {"GET / HTTP/1.1\r\n", "incomplete"},
           {"GET / HTTP/1.1\n\n", "incomplete"},
           {"GET / HTTP/1.1\r\n\r\n", "GET|/|"},
           {"  get   /a?b=c   HTTP/1.0 \r\n\r\n", "get|/a?b=c|"},
           {"GET / HTTP/2\r\n\r\n", notRequest},
           {"GET / x HTTP/1.1\r\n\r\n", notRequest},
           {"\r\n\r\n", notRequest},
           {"POST /mcp HTTP/1.1\r\nContent-Length: 3\r\nX-Empty:\r\nX-Two: a\r\nX-TWO: \t b:c \t\r\n\r\nabcGET",
            "POST|/mcp|abc|content-length=3|x-empty=|x-two=b:c"},
           {"POST /mcp HTTP/1.1\r\nContent-Length: 3\r\n\r\nab", "incomplete"},
           {"GET / HTTP/1.1\r\nA: \xff\r\n\r\n", "GET|/||a=\xef\xbf\xbd"},
           {"GET / HTTP/1.1\r\nno colon\r\n\r\n", line},
           {"GET / HTTP/1.1\r\nContent-Length : 3\r\n\r\nabc", line},
           {"GET / HTTP/1.1\r\nA: b\nContent-Length: 3\r\n\r\nabc", line},
           {"GET / HTTP/1.1\r\nA: b\rContent-Length: 3\r\n\r\nabc", line},
           {"GET /\nA: HTTP/1.1\r\n\r\n", notRequest},
           {"GET / HTTP/1.1\r\nA: b\r\n Content-Length: 3\r\n\r\nabc", line},
           {"GET / HTTP/1.1\r\nContent-Length: 3\r\nTransfer-ENCODING: identity\r\n\r\nabc", coding},
           {chunked + "3\r\nabc\r\n0\r\n\r\nGET", "POST|/mcp|abc" + head},
           {chunked + "0\r\n\r\n", "POST|/mcp|" + head},
           {chunked + "0A ; a=b\r\n0123456789\r\n1\r\n\n\r\n000\r\nX-After: a\r\n\r\n",
            "POST|/mcp|0123456789\n" + head},
           {chunked + "3\r\nabc\r\n", "incomplete"},
           {chunked + "3\r\nabc\r\n0\r\n", "incomplete"},
           {chunked + "3\r\nabcd\r\n0\r\n\r\n", chunk},
           {chunked + "\r\n", chunk},
           {chunked + "0x3\r\nabc\r\n0\r\n\r\n", chunk},
           {chunked + "-3\r\nabc\r\n0\r\n\r\n", chunk},
           {chunked + "3\nabc\r\n0\r\n\r\n", chunk},
           {chunked + "fffffffffffffffff\r\n", chunk},
           {chunked + std::string(4096, '0'), chunk},
           {chunked + "400000\r\n", "incomplete"},
           {chunked + "400001\r\n", "bad: too long: at most 4194304 bytes are taken here"},
           {chunked + "1\r\na\r\nffffffffffffffff\r\n", "bad: too long: at most 4194304 bytes are taken here"},
           {"POST / HTTP/1.1\r\nTransfer-Encoding: gzip, chunked\r\n\r\n", coding},
           {"POST / HTTP/1.1\r\nTransfer-Encoding: gzip\r\nTransfer-Encoding: chunked\r\n\r\n", coding},
           {"POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\nContent-Length: 3\r\n\r\n", both},
           {"POST / HTTP/1.0\r\nTransfer-Encoding: chunked\r\n\r\n", both},
           {"GET / HTTP/1.1\r\nContent-Length: +3\r\n\r\nabc", "GET|/|abc|content-length=+3"},
           {"GET / HTTP/1.1\r\nContent-Length: 3\r\ncontent-length: 3\r\n\r\nabc", "GET|/|abc|content-length=3"},
           {"GET / HTTP/1.1\r\nContent-Length: 2\r\ncontent-length: 3\r\n\r\nabc", length},
           {"GET / HTTP/1.1\r\nContent-Length: -1\r\n\r\n", length},
           {"GET / HTTP/1.1\r\nContent-Length: 3, 3\r\n\r\nabc", length},
           {"GET / HTTP/1.1\r\nContent-Length:\r\n\r\n", length},
           {"GET / HTTP/1.1\r\nContent-Length: 99999999999999999999\r\n\r\n", length},
           {"POST /mcp HTTP/1.1\r\nContent-Length: 4194304\r\n\r\n", "incomplete"},
           {"POST /mcp HTTP/1.1\r\nContent-Length: 4194305\r\n\r\n",
            "bad: too long: at most 4194304 bytes are taken here"},
           {"PUT /files/a HTTP/1.1\r\nContent-Length: 67108864\r\n\r\n", "incomplete"},
           {"PUT /files/a HTTP/1.1\r\nContent-Length: 67108865\r\n\r\n",
            "bad: too long: at most 67108864 bytes are taken here"},
       }) {
    EXPECT_EQ(outcome(bytes), expected) << bytes;
  }
}

TEST(HTTPRequest, RefusesALongHeadHoweverItArrives) {
  std::string start = "GET / HTTP/1.1\r\nA: ", end = "\r\n\r\n";
  std::string longest = start + std::string(HTTPLimits::head - start.size() - end.size(), 'x') + end;
  EXPECT_EQ(outcome(longest).substr(0, 6), "GET|/|");
  std::string longer = start + "x" + longest.substr(start.size());
  EXPECT_EQ(outcome(longer), "bad: headers too long");
  EXPECT_EQ(outcome(longer.substr(0, longer.size() - 1)), "incomplete");
  EXPECT_EQ(HTTPRequest::total("GET / HTTP/1.1\r\nContent-Length: 5\r\n\r\n", 10, 0), 42u);
}

TEST(HTTPDoor, KnowsOriginsOfThisMachine) {
  for (const char* local : {"http://localhost:3000", "https://127.0.0.1", "http://[::1]:80"}) {
    EXPECT_TRUE(HTTPDoor::isLocal(local)) << local;
  }
  for (const char* other : {"", "null", "localhost", "http://localhost.evil.com", "http://evil.com/localhost",
                            "http://localhost@evil.com", "http://LOCALHOST"}) {
    EXPECT_FALSE(HTTPDoor::isLocal(other)) << other;
  }
}

TEST(HTTPDoor, FindsAndComparesTokens) {
  EXPECT_EQ(HTTPDoor::bearer("bEARER  \t abc \t"), "abc");
  EXPECT_EQ(HTTPDoor::bearer("Bearer   "), "");
  EXPECT_EQ(HTTPDoor::bearer("Bearer"), std::nullopt);
  EXPECT_EQ(HTTPDoor::bearer("Basic abc"), std::nullopt);
  EXPECT_TRUE(HTTPDoor::same("", "") && HTTPDoor::same("abc", "abc"));
  EXPECT_FALSE(HTTPDoor::same("abc", "abd") || HTTPDoor::same("abc", "abcd"));
}

TEST(HTTPDoor, TellsARequestWithoutItsSecrets) {
  HTTPRequest request{"PUT", "/files/secret", {{"authorization", "Bearer secret"}, {"user-agent", "x/1"}}, ""};
  EXPECT_EQ(HTTPDoor::summary(request, {.status = 404}), "remote door: PUT /files/… -> 404, bearer of 6 chars, x/1");
  request = {"GET", "/a?key=secret", {{"origin", "https://b"}}, ""};
  EXPECT_EQ(HTTPDoor::summary(request, {.status = 200}), "remote door: GET /a -> 200, no token, origin https://b");
  const std::string flood(60'000, 'a');
  request = {"GET", "/" + flood, {{"user-agent", flood}, {"origin", flood}}, ""};
  EXPECT_LT(HTTPDoor::summary(request, {.status = 404}).size(), 500);
}

TEST(HTTPResponse, IsWrittenWhole) {
  HTTPResponse response = HTTPResponse::text(404, "né");
  EXPECT_EQ(response.bytes(),
            "HTTP/1.1 404 Not Found\r\nContent-Length: 3\r\nContent-Type: text/plain; charset=utf-8\r\n\r\nné");
  response = {.status = 302, .close = true, .headers = {{"Location", "/a\r\nSet-Cookie: b"}}};
  EXPECT_EQ(response.bytes(),
            "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nConnection: close\r\nLocation: /a  Set-Cookie: b\r\n\r\n");
}

}  // namespace
