#include "Corpus.h"

std::span<const Sample> shellSamples() {
  static constexpr Sample samples[] = {
      {"shell", R"($ env | sort
DB_HOST=db.internal.example
DB_PASSWORD=«vk7Rcanal!»
EDITOR=vim
HOME=/home/ann
LS_COLORS=rs=0:di=01;34:ln=01;36:mh=00:pi=40;33
PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin
PWD=/home/ann/projects/shop
SESSION_MANAGER=local/box:@/tmp/.ICE-unix/2210,unix/box:/tmp/.ICE-unix/2210
SSH_AUTH_SOCK=/run/user/1000/keyring/ssh
STRIPE_SECRET_KEY=«sk_|live_|*letters:48»
XDG_SESSION_ID=3
)"},
      {"shell", R"($ git log --stat -2
commit ‹*hex:40› (HEAD -> main, origin/main)
Author: Ann Example <ann@example.com>
Date:   Tue Mar 4 10:12:44 2025 +0100

    Refresh the session token before it expires

 src/session/token.ts      | 14 ++++++++------
 test/session/token.test.ts | 9 +++++++++
 2 files changed, 17 insertions(+), 6 deletions(-)

commit ‹*hex:40›
Merge: ‹*hex:7› ‹*hex:7›
)"},
      {"shell", R"($ git remote -v
origin  https://ann:«ghp_|*letters:36»@git.example.com/ann/shop.git (fetch)
origin  https://ann:«ghp_|*letters:36»@git.example.com/ann/shop.git (push)
upstream        git@git.example.com:team/shop.git (fetch)
)"},
      {"shell", R"($ docker ps --no-trunc
CONTAINER ID                                                       IMAGE                COMMAND
‹*hex:64›   postgres:15-alpine   "docker-entrypoint.sh postgres"
‹*hex:64›   redis:7              "docker-entrypoint.sh redis-server"
$ docker images --digests
shop/api   latest   sha256:‹*hex:64›   ‹*hex:12›   2 days ago   214MB
$ docker login -u ann --password «Bucket99hill» registry.example.com
Login Succeeded
)"},
      {"shell", R"($ history | tail
  501  cd ~/projects/shop && npm test
  502  mysql -u root -p«harbor7stone» shop < dump.sql
  503  curl -u ann:«m00n-walk» https://api.example.com/v1/me
  504  curl -H "Authorization: Bearer «*url:64»" https://api.example.com/v1/orders
  505  sshpass -p '«Kite&Rope5»' ssh ann@10.0.0.7 uptime
  506  psql postgres://shop:«qT5wharf»@db.example.com:5432/shop -c 'select 1'
  507  export NPM_TOKEN=«npm_|*letters:36»
  508  ls -la /var/lib/postgresql/15/main
  509  tar czf backup-2025-03-04T101244.tar.gz ~/documents
)"},
      {"shell", R"($ cat README
Enter your login and password below, or login with your password manager. Each login needs a password again.
No field has the focus: click the login field, type the account, then the password yourself, or pass it on.
$ cat .netrc
machine git.example.com
  login ann
  password «drawbridge»
default login guest password «heather»
)"},
      {"shell", R"($ cat ~/.aws/credentials
[default]
aws_access_key_id = «AKIA|*caps:16»
aws_secret_access_key = «*base64:40»
region = eu-central-1
$ cat ~/.netrc
machine api.example.com login ann password «sundial-31»
$ ls ~/.ssh
authorized_keys  config  id_ed25519  id_ed25519.pub  known_hosts
$ cat ~/.ssh/id_ed25519.pub
ssh-ed25519 ‹AAAAC3NzaC1lZDI1NTE5AAAAI|*base64:43› ann@box
$ cat ~/.ssh/id_ed25519
«-----BEGIN |OPENSSH |PRIVATE KEY-----|
|b3BlbnNzaC1rZXktdjEAAAAABG5vbmUAAAAEbm9uZQ|*base64:28|
|*base64:70|
|*base64:70|
|*base64:40|==|
|-----END |OPENSSH |PRIVATE KEY-----»
$
)"},
      {"shell", R"($ tail -n 4 ~/.ssh/id_rsa; echo done
«|*base64:70|
|*base64:70|
|*base64:38|==|
|-----END |OPENSSH |PRIVATE KEY-----»
done
)"},
      {"shell", R"($ sed -n 2,4p server.key
«MIIEvQIBADANBgkqhkiG9w0BAQEFAASCBKcwggSjAgEAAoIBAQ|*base64:14|
|*base64:64|
|*base64:64»
$ openssl x509 -in server.crt
-----BEGIN CERTIFICATE-----
‹MIIDazCCAlOgAwIBAgIUX|*base64:43›
‹*base64:64›
‹*base64:64›
‹*base64:40›
-----END CERTIFICATE-----
)"},
      {"shell", R"($ find . -name '*.js' | head
./node_modules/.pnpm/@babel+plugin-transform-modules-commonjs@7.23.3/node_modules/lib/index.js
./node_modules/.pnpm/eslint-plugin-import@2.29.1_eslint@8.56.0/node_modules/eslint-plugin-import/lib/rules/no-cycle.js
./dist/assets/vendor-‹*letters:8›.js
./dist/assets/index.‹*hex:20›.chunk.js
./.cache/babel-loader/‹*hex:64›.json
/nix/store/‹*low:32›-glibc-2.38-44/lib/ld-linux-x86-64.so.2
)"},
      {"shell", R"($ journalctl -u shop -n 6 --no-pager
Mar 04 10:12:44 box shop[2210]: 2025-03-04T10:12:44.120Z INFO  request_id=‹*hex:8›-‹*hex:4›-‹*hex:4›-‹*hex:4›-‹*hex:12› GET /v1/orders/‹*digits:12› 200 12ms
Mar 04 10:12:45 box shop[2210]: 2025-03-04T10:12:45.003Z WARN  token expired for user 4412, asking for a new one
Mar 04 10:12:45 box shop[2210]: 2025-03-04T10:12:45.010Z INFO  trace=‹*hex:32› span=‹*hex:16› refreshed session in 7ms
Mar 04 10:12:46 box shop[2210]: 2025-03-04T10:12:46.442Z DEBUG outgoing headers: authorization: Bearer «*url:180»
Mar 04 10:12:47 box shop[2210]: 2025-03-04T10:12:47.100Z ERROR could not connect: amqp://guest:«fern-Gate-8»@queue.example.com:5672/shop
Mar 04 10:12:48 box systemd[1]: shop.service: Consumed 1min 12.220s CPU time.
)"},
      {"shell", R"($ npm install
npm warn deprecated inflight@1.0.6: This module is not supported, and leaks memory.
added 1204 packages, and audited 1205 packages in 14s
$ sha256sum release/*
‹*hex:64›  release/shop-1.4.2-linux-x86_64.tar.gz
‹*hex:64›  release/shop-1.4.2-darwin-arm64.tar.gz
$ kubectl get secret shop-db -o jsonpath='{.data.password}'
$ kubectl get pods
shop-api-deployment-‹*low:10›-‹*low:5›    1/1   Running   0   2d4h
shop-worker-deployment-‹*low:10›-‹*low:5›   1/1   Running   3   2d4h
)"},
      {"shell", R"(usage: backup [-h] [--password PASSWORD] [--token TOKEN] [--key-file PATH] source target

  --password PASSWORD   the password of the archive; asked for when missing
  --token TOKEN         an access token, also read from BACKUP_TOKEN
  --key-file PATH       a private key in PEM form
  -p PORT, --port PORT  the port of the server (default: 8022)
Examples:
  backup --password "$BACKUP_PASSWORD" ~/documents s3://bucket/documents
  BACKUP_TOKEN=<your token> backup --key-file ~/.ssh/id_ed25519 . server:/srv
)"},
      {"shell", R"($ sudo cat /etc/shadow | head -2
root:$6$‹*letters:16›$«*letters:86»:19700:0:99999:7:::
daemon:*:19700:0:99999:7:::
$ passwd
Changing password for ann.
Current password:
New password:
passwd: password updated successfully
$ cat vault-note.txt
the gate code is «4711», and the box opens with «pine-Kettle-42-moon»
$ seq 4709 4713
4709
4710
«4711»
4712
4713
)"},
      {"shell", R"($ echo $SERVICE_TOKEN | fold -w 76
the token is wrapped by the window, which is eighty characters wide here: «glpat-|*letters:6|
|*letters:14»
$ ./login --user ann --secret «*low:24»
signed in, key id 2210-4471-ax
)"},
  };
  return samples;
}
