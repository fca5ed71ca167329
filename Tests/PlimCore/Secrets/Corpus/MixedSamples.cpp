#include "Corpus.h"

// Written after the rules, without a look at them: these tell how they do with texts that nobody thought of.
std::span<const Sample> mixedSamples() {
  static constexpr Sample samples[] = {
      {"mixed", R"(version: "3.8"
services:
  db:
    image: mariadb:10.11
    environment:
      MARIADB_ROOT_PASSWORD: «tulip_Harbor_44»
      MARIADB_USER: wiki
      MARIADB_PASSWORD: «birchwood»
  app:
    image: ghcr.io/example/wiki:2025.3.1
    command: ["--listen", "0.0.0.0:8080", "--admin-pass", "«Nord7licht»"]
    labels:
      - "traefik.http.routers.wiki.rule=Host(`wiki.example.com`) "
)"},
      {"mixed", R"(<?php
define( 'DB_NAME', 'blog' );
define( 'DB_USER', 'blog' );
define( 'DB_PASSWORD', '«k0rn&Feld,blau»' );
define( 'AUTH_KEY',         '«7%Zp~8vK*#u-wq1bH+x;3yN}dR2c_Lm^o0Js5|tG@f9Qe!a4Xi6U»' );
$table_prefix = 'wp_2025_';
)"},
      {"mixed", R"(ben: can you get me into the staging box?
ann: sure, ssh deploy@staging.example.com, pw is «mango-Tree-77»
ben: thanks. and the db?
ann: user: report / pass: «readOnly!2024»
ben: works. btw your PR #4711 has a failing check, see https://ci.example.com/job/shop-main/8812/console
ann: known, the token thing. fixed in ‹*hex:8›
ann: the door pin is «884210»#
)"},
      {"mixed", R"(spring.datasource.url=jdbc:postgresql://db.example.com:5432/shop?user=shop&password=«moss&green»
spring.datasource.username=shop
spring.datasource.password=«Wald-und-Wiese8»
spring.mail.password=${MAIL_PASSWORD}
management.endpoints.web.exposure.include=health,info,metrics
jwt.signing-key=«*letters:24»
signing.keyId=‹*HEX:8›
signing.password=«drawbridge»
)"},
      {"mixed", R"(apiVersion: v1
clusters:
- cluster:
    certificate-authority-data: ‹LS0tLS1CRUdJTiBDRVJUSUZJQ0FURS0tLS0t|*letters:300›
    server: https://10.0.0.1:6443
users:
- name: admin
  user:
    client-key-data: «LS0tLS1CRUdJTiBSU0EgUFJJVkFURSBLRVktLS0tL|*letters:300»
    token: «*letters:60»
)"},
      {"mixed", R"(Started by user Ann Example
Running on agent-linux-x64-04 in /var/jenkins/workspace/shop-release-pipeline-2025
+ ./gradlew publish -PrepoUser=ci -PrepoPassword=«Gr4ssh0pper»
> Task :compileJava UP-TO-DATE
> Task :publishMavenJavaPublicationToMavenRepository
+ curl -sS -X POST https://hooks.example.com/services/T‹*caps:8›/B‹*caps:8›/«*letters:24» -d '{"text":"released 1.4.2"}'
ok
Finished: SUCCESS
)"},
      {"mixed", R"(| service  | user           | password        |
|----------|----------------|-----------------|
| wiki     | ann            | «Pfau#9Rad»     |
| router   | admin          | «kupferkanne»   |
| printer  | -              | none            |
)"},
      {"mixed", R"(- window "Wi-Fi" [s8.e1]
  - row "HomeNet-5G, connected, WPA2"
  - textfield "Password" value: «seven-Swans-a» [s8.e4]
  - checkbox "Show password" on [s8.e5]
- window "Terminal — bash — 80x24" [s9.e1]
  - text "ann@box:~$ gpg --export-secret-keys --armor | head -3"
  - text "export OPENAI=«sk-|proj-|*url:60»"
  - text "ann@box:~$ uptime 10:12:44 up 12 days, 3:04, 2 users, load average: 0.42, 0.51, 0.40"
)"},
      {"mixed", R"(recovery codes for your account (each works once):
«*low:5|-|*low:5»
«*low:5|-|*low:5»
«*low:5|-|*low:5»
keep them in a safe place.
otpauth://totp/Example:ann@example.com?secret=«*caps:32»&issuer=Example
)"},
      {"mixed",
       R"({"kind":"youtube#playlistItem","etag":"‹*letters:27›","id":"‹*letters:68›","snippet":{"playlistId":"PL‹*url:32›","resourceId":{"videoId":"‹*url:11›"}}}
{"s3":"https://bucket.s3.amazonaws.com/report.pdf?X-Amz-Algorithm=AWS4-HMAC-SHA256&X-Amz-Credential=«AKIA|*caps:16»%2F20250304%2Feu-central-1%2Fs3%2Faws4_request&X-Amz-Date=20250304T101244Z&X-Amz-Signature=«*hex:64»"}
{"maps":"https://maps.example.com/maps/api/js?key=«AIza|*url:35»&libraries=places"}
)"},
      {"mixed", R"(어제 말한 공유기 관리자 페이지는 192.168.0.1이고 아이디 admin, 암호 «hanok#1988» 이에요.
은행 앱 비밀번호는 말로 알려 드릴게요. 계좌번호는 110-‹*digits:3›-‹*digits:6›이에요.
넷플릭스 계정: family@example.com / «bori-cha-3»
택배 송장 번호: ‹*digits:12›
)"},
      {"mixed", R"(Error: connect ECONNREFUSED 10.0.3.12:5432
    at TCPConnectWrap.afterConnect [as oncomplete] (node:net:1555:16)
config: { host: 'db.internal', user: 'shop', password: '«Laterne,Laterne1»', ssl: false, applicationName: 'shop-api-v2' }
env: NODE_ENV=production PORT=3000 SESSION_SECRET=«keyboard cat»
)"},
  };
  return samples;
}
