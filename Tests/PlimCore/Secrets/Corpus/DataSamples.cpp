#include "Corpus.h"

std::span<const Sample> dataSamples() {
  static constexpr Sample samples[] = {
      {"data", R"({
  "type": "service_account",
  "project_id": "shop-production-‹*digits:6›",
  "private_key_id": "«*hex:40»",
  "private_key": "«-----BEGIN |PRIVATE KEY-----|\nMIIEvQIBADANBgkqhkiG9w0BAQEFAASC|*base64:32|\n|*base64:64|\n|*base64:20|\n-----END |PRIVATE KEY-----»\n",
  "client_email": "shop@shop-production.iam.example.com",
  "client_id": "‹*digits:21›",
  "token_uri": "https://oauth2.example.com/token"
})"},
      {"data",
       R"({"access_token":"«eyJ|hbGciOiJSUzI1NiIsInR5cCI6IkpXVCJ9|.|eyJ|*url:120|.|*url:86»","token_type":"Bearer","expires_in":3600,"refresh_token":"«*url:43»","scope":"openid profile email"})"},
      {"data",
       R"({"users":[{"id":"‹*hex:24›","name":"Ann Example","email":"ann@example.com","createdAt":"2025-03-04T10:12:44.120Z","avatar":"https://cdn.example.com/avatars/‹*hex:32›.png"},
{"id":"‹*hex:24›","name":"Ben Example","email":"ben@example.com","createdAt":"2025-03-04T10:15:02.991Z","avatar":null}],"next":"‹*hex:8›-‹*hex:4›-‹*hex:4›-‹*hex:4›-‹*hex:12›"})"},
      {"data", R"({"log":"login with {\"user\":\"ann\",\"password\":\"«Lantern#42»\"} took 12 ms","level":"debug"}
{"log":"the box opens with \"«Tr0ub&dor\/3\\\"x»\", she wrote","level":"info"}
{"log":"GET /open?code=«8Lq.vz%2BRt2%23kW»&from=mail","level":"info"}
)"},
      {"data", R"(apiVersion: v1
kind: Secret
metadata:
  name: shop-db-credentials-v2
  uid: ‹*hex:8›-‹*hex:4›-‹*hex:4›-‹*hex:4›-‹*hex:12›
type: Opaque
stringData:
  username: shop
  password: «gr4nite-Dove»
  api-token: «*letters:40»
---
      containers:
        - image: registry.example.com/shop/api@sha256:‹*hex:64›
          env:
            - name: DB_PASSWORD
              valueFrom:
                secretKeyRef:
                  name: shop-db-credentials-v2
                  key: password
)"},
      {"data", R"(# .env.example: copy to .env and fill in
APP_URL=http://localhost:3000
DB_PASSWORD=
API_TOKEN=your-token-here
STRIPE_SECRET_KEY=sk_test_xxxxxxxxxxxxxxxxxxxxxxxx
JWT_SECRET=change-me
SMTP_PASSWORD=<password>
REDIS_URL=redis://:password@localhost:6379/0
)"},
      {"data", R"(# .env
APP_KEY=«base64:|*base64:43|=»
JWT_SECRET=«*letters:64»
SMTP_PASSWORD=«Otter.Lake.7»
REDIS_URL=redis://:«r8bin-Nest»@cache.example.com:6379/0
SENTRY_DSN=https://‹*hex:32›@o12345.ingest.example.com/4505
WEBHOOK_SECRET=«whsec_|*letters:32»
SLACK_BOT_TOKEN=«xoxb-|*digits:12|-|*digits:13|-|*letters:24»
FEATURE_FLAGS=new-checkout-page-2025,fast-search-v3,dark-mode
)"},
      {"data", R"(openapi: 3.0.3
components:
  securitySchemes:
    bearerAuth: {type: http, scheme: bearer, bearerFormat: JWT}
  schemas:
    Login:
      required: [user, password]
      properties:
        password: {type: string, format: password, minLength: 12, example: "secret"}
        token: {type: string, description: A token from the first step}
)"},
      {"data", R"(<form action="/login" method="post">
<input type="hidden" name="authenticity_token" value="«*base64:86»==">
<input type="password" name="password" autocomplete="current-password" placeholder="Password">
<a href="/password/reset?step=1">Forgot your password?</a>
<script src="/assets/application-‹*hex:64›.js" integrity="sha384-‹*base64:64›" crossorigin="anonymous"></script>
<link rel="stylesheet" href="https://cdn.example.com/npm/bootstrap@5.3.2/dist/css/bootstrap.min.css">
</form>
)"},
      {"data", R"(- window "API keys · Example Console" [s4.e1]
  - heading "Create a key"
  - text "Copy this key now. You will not be able to see it again."
  - textfield "Key" value: «*letters:40» [s4.e9]
  - button "Copy" [s4.e10]
  - link "Documentation: https://docs.example.com/document/d/‹*url:44›/edit" [s4.e11]
  - row "key_‹*digits:8›  created 2025-03-04  last used never"
)"},
      {"data", R"(id,order,customer,iban,tracking,total
1,2025-0304-0001,C-‹*digits:8›,DE‹*digits:20›,1Z‹*HEX:16›,120.50
2,2025-0304-0002,C-‹*digits:8›,DE‹*digits:20›,1Z‹*HEX:16›,99.00
ISBN 978-3-16-148410-0; phone +49 30 901820; card ending 4242; build 20250304.101244-4711.2
serial: ‹SN-2025-AB12-CD34-EF56-GH78›
)"},
      {"data", R"(GET /v1/files/‹*url:33›/download?expires=1741083164&signature=«*base64:43»%3D HTTP/1.1
Host: files.example.com
User-Agent: Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/122.0.0.0 Safari/537.36
Cookie: theme=dark; session=«*url:64»
Authorization: Basic «YW5uOmtpdGUtMjItaGlsbA==»
X-Api-Key: «*low:40»
Accept-Encoding: gzip, deflate, br
If-None-Match: "‹*hex:40›"

HTTP/1.1 200 OK
ETag: W/"‹*letters:27›"
X-Request-Id: ‹*hex:32›
Set-Cookie: session=«*url:64»; Path=/; HttpOnly
)"},
      {"data", R"([connection]
host = mail.example.com
user = ann
password = «w1llow*Bend»
port = 993
[wifi]
ssid=home-5g
psk=«sparrow-tower-19»
key-mgmt=wpa-psk
uuid=‹*hex:8›-‹*hex:4›-‹*hex:4›-‹*hex:4›-‹*hex:12›
)"},
  };
  return samples;
}
