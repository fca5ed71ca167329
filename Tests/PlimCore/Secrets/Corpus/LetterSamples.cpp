#include "Corpus.h"

std::span<const Sample> letterSamples() {
  static constexpr Sample samples[] = {
      {"mail", R"(From: Ben Example <ben@example.com>
To: Ann Example <ann@example.com>
Subject: Your new account
Date: Tue, 4 Mar 2025 10:12:44 +0100
Message-ID: <‹CAF|*url:60›@mail.example.com>

Hi Ann,

your account is ready. Sign in at https://intranet.example.com/login with
user: ann
password: «Saffron7boat»

Please change it after the first sign-in. A good password has twelve characters
or more. If you forget your password, ask me for a new one.

Ben
)"},
      {"mail",
       R"(Received: from mx4.example.com (mx4.example.com [203.0.113.14]) by in.example.net with ESMTPS id ‹*letters:12›
DKIM-Signature: v=1; a=rsa-sha256; c=relaxed/relaxed; d=example.com; s=s2025; t=1741083164;
        h=from:to:subject:date; bh=‹*base64:43›=;
        b=‹*base64:60›
         ‹*base64:60›
         ‹*base64:40›==
Subject: Reset your password
Content-Type: multipart/alternative; boundary="----=_Part_‹*digits:8›_‹*digits:10›.‹*digits:13›"

Somebody asked to reset the password of your account. If it was you, follow this link within an hour:
https://shop.example.com/password/reset?token=«*url:43»
If it was not, you need not do anything.
)"},
      {"mail", R"(On Tue, Mar 4, 2025 at 10:12 AM Ben wrote:
> the deploy key for the new server is
> «*letters:72|
> |*letters:28»
> keep it to yourself please, and do not put it in the wiki.

Thanks! I keep it in the vault. By the way, the meeting moved to 14:30, room 4711b, and the
agenda is at https://docs.example.com/document/d/‹*url:44›/edit?usp=sharing

The guest wifi password is «finch-And-3-owls» (until Friday).
)"},
      {"mail", R"(Your verification code is 482913. It expires in 10 minutes. Never share this code with anyone.

Order 302-‹*digits:7›-‹*digits:7› has shipped. Track it with 1Z‹*HEX:16› or at
https://track.example.com/p/‹*url:27›?utm_source=mail&utm_medium=email&utm_campaign=shipping-2025-03
)"},
      {"mail", R"(Hello team,

the tokens of the old system expire on Friday. Whoever passes the security training gets a new key card from the
reception; the secret of good coffee is in the kitchen. Passport scans go to hr@example.com, not into the shared folder.
The password policy has changed: no more monthly resets. Keyboard shortcuts are on the wiki, basic questions too.

The conference id is 839 2210 4471, the passcode is «661904x».

Regards
Ann
)"},
      {"mail", R"(Hi,

here is what you asked for:

  endpoint   https://api.example.com/v2
  client id  shop-frontend-production-2025
  secret     «*letters:40»

The basket is «korb-und-deckel», as always. Zx9 and 4711.5 are not, and neither are korb-und-deckelchen or 14711.
)"},
  };
  return samples;
}
