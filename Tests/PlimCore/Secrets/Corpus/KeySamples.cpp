#include "Corpus.h"

// Places in which keys and passwords lie on most machines. The tests draw thousands of values for each.
std::span<const Sample> keySamples() {
  static constexpr Sample samples[] = {
      {"keys", R"(# settings of the shop
STORE_ACCESS_KEY_ID=‹*HEX:12›
STORE_SECRET_ACCESS_KEY=«*base64:40»
CLIENT_SECRET="«*base64:44»"
SECRET_KEY = '«*signs:50»'
DB_PASSWORD=«*plainsigns:16»
MAIL_PASSWORD="«*signs:14»"
BACKUP_PASSPHRASE='«*signs:24»'
REGION=eu-central-1
)"},
      {"keys", R"([default]
store_access_key_id = ‹*HEX:12›
store_secret_access_key = «*base64:40»
region = eu-central-1
output = json
)"},
      {"keys",
       R"({"auths": {"registry.example.com": {"auth": "«*login:14»"}, "ghcr.example.com": {"auth": "«*login:30»"}}}
{"db": {"user": "shop", "password": "«*signs:18»", "host": "db.example.com", "pool": 12}}
)"},
      {"keys", R"(alerts go to https://hooks.chat.example.com/services/‹T0|*caps:8›/‹B0|*caps:9›/«*letters:24»
url: https://chat.example.com/api/webhooks/‹*digits:18›/«*url:68»
docs: https://chat.example.com/developers/docs/resources/webhook-2025-edition/getting-started-with-webhooks
)"},
      {"keys", R"($ cat ~/.pgpass
db.example.com:5432:shop:ann:«*letters:12»
*:*:*:ben:«*letters:16»
$ grep -n port settings.txt
settings.txt:14:port:5432:default
$ tail -1 /etc/passwd
ann:x:1000:1000:Ann Example,,,:/home/ann:/bin/bash
)"},
      {"keys", R"(echo '«*signs:10»' | sudo -S apt-get update
echo «*letters:9» | sudo -S true
echo "«*letters:20»" | docker login --username ann --password-stdin registry.example.com
printf '%s\n' '«*signs:12»' | cryptsetup open /dev/sdb1 backup -
echo 'all done' | tee -a log.txt
)"},
      {"keys", R"(비밀번호: «*hangul:8»
암호 = «*hangul:11»
WIFI_PASSWORD=«*hangul:7»
비밀번호: 8자 이상 입력하세요
비밀번호: 변경되었습니다
비밀번호를 잊으셨나요?
암호: 사용안함
)"},
  };
  return samples;
}
