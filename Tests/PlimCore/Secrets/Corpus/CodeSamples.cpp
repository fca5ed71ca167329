#include "Corpus.h"

std::span<const Sample> codeSamples() {
  static constexpr Sample samples[] = {
      {"code", R"(import os
from getpass import getpass

class Client:
    def __init__(self, host, password=None, token=None):
        self.password = password or os.environ["SHOP_PASSWORD"]
        self.token = token or read_token(TOKEN_FILE)
        self.secret = secrets.token_urlsafe(32)

    def login(self, password: str) -> bool:
        if password == self.password2:
            return True
        password = getpass("Password: ")
        token = self.session.tokens[0].access_token
        return check_password_hash(self.password_hash, password)
)"},
      {"code", R"(# settings.py
DEBUG = True
SECRET_KEY = '«django-insecure-|*low:50»'
DATABASES = {
    'default': {
        'ENGINE': 'django.db.backends.postgresql',
        'USER': 'shop',
        'PASSWORD': '«Ferry!88quay»',
        'HOST': 'localhost',
        'PORT': '5432',
    }
}
AUTH_PASSWORD_VALIDATORS = [
    {'NAME': 'django.contrib.auth.password_validation.UserAttributeSimilarityValidator'},
]
)"},
      {"code", R"(export interface LoginRequest {
  user: string;
  password: string;
  token?: string;
}

export const endpoints = {
  passwordReset: "/v1/account/password/reset",
  refreshToken: "/v1/session/token",
};

const tokenRefreshInterval2 = 15 * 60 * 1000;
const response = await fetch(`${base}/login`, { headers: { Authorization: `Bearer ${token}` } });
localStorage.setItem("token", response.token);
const publishableKey = "pk_test_‹*letters:24›";
)"},
      {"code", R"(describe("login", () => {
  it("refuses a wrong password", async () => {
    const result = await login({ user: "ann", password: "wrong" });
    expect(result.error).toBe("invalid_password");
  });
  it("takes the right one", async () => {
    await login({ user: "ann", password: "«correct-horse-9»" });
  });
});
)"},
      {"code", R"(--- a/src/main/java/com/example/shop/AbstractAuthenticationTokenFilterFactoryBean2Test.java
+++ b/src/main/java/com/example/shop/AbstractAuthenticationTokenFilterFactoryBean2Test.java
@@ -12,7 +12,7 @@ public class AbstractAuthenticationTokenFilterFactoryBean2Test {
-    private static final String API_KEY = "«*letters:32»";
+    private static final String API_KEY = System.getenv("API_KEY");
     private final Map<String, PasswordEncoder> encoders = new HashMap<>();
)"},
      {"code",
       R"(static const uint8_t sbox[16] = {0x63, 0x7c, 0x77, 0x7b, 0xf2, 0x6b, 0x6f, 0xc5, 0x30, 0x01, 0x67, 0x2b};
static const char *alphabet = "‹ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/›";
#define MAX_PASSWORD_LENGTH 128
int read_password_from_terminal(char *password, size_t length);
extern void CRYPTO_xts128_encrypt_with_tweak_and_iv_256(void);
template <typename T2, typename U3> struct is_nothrow_convertible_to_const_reference_v2;
)"},
      {"code", R"(resource "aws_db_instance" "shop" {
  identifier           = "shop-production-eu-central-1-replica-2"
  username             = "shop"
  password             = var.db_password
  kms_key_id           = "arn:aws:kms:eu-central-1:123456789012:key/‹*hex:8›-‹*hex:4›-‹*hex:4›-‹*hex:4›-‹*hex:12›"
}

variable "db_password" {
  type      = string
  sensitive = true
}
provider "example" {
  api_token = "«*url:40»"
}
)"},
      {"code",
       R"(!function(e,t){"object"==typeof exports?module.exports=t():e.Shop=t()}(this,function(){var e={d2a:1,b64:"x"};return{setToken:function(t){e.token=t},pw:function(n){return n.password||n.pass}}});
.btn-primary-outline-2xl-hover{background:url(data:image/png;base64,‹iVBORw0KGgoAAAANSUhEUgAA|*base64:240›==)}
@font-face{src:url(/static/fonts/inter-v13-latin-regular-2x.woff2)}
)"},
      {"code", R"(func TestSign(t *testing.T) {
	// The key is the one of RFC 4231.
	key, _ := hex.DecodeString("‹*hex:40›")
	want := "‹*hex:64›"
	got := hex.EncodeToString(Sign(key, []byte("Hi There")))
	if got != want {
		t.Fatalf("got %s, want %s", got, want)
	}
	os.Setenv("SHOP_API_TOKEN", "«*low:32»")
}
)"},
      {"code", R"(# go.sum
github.com/gorilla/mux v1.8.1 h1:‹*base64:43›=
github.com/gorilla/mux v1.8.1/go.mod h1:‹*base64:43›=
# yarn.lock
lodash@^4.17.21:
  resolved "https://registry.example.org/lodash/-/lodash-4.17.21.tgz#‹*hex:40›"
  integrity sha512-‹*base64:86›==
# Cargo.lock
checksum = "‹*hex:64›"
# requirements.txt
requests==2.31.0 --hash=sha256:‹*hex:64›
)"},
      {"code", R"(Traceback (most recent call last):
  File "/usr/lib/python3.11/site-packages/shop/client2/authentication_token_provider.py", line 214, in refresh
    raise AuthenticationError("the token was refused: 401 Unauthorized")
shop.client2.errors.AuthenticationError: the token was refused: 401 Unauthorized
    at com.example.shop.security.JwtAuthenticationTokenFilter.doFilterInternal(JwtAuthenticationTokenFilter.java:48)
    at org.springframework.web.filter.OncePerRequestFilter.doFilter(OncePerRequestFilter.java:116)
)"},
  };
  return samples;
}
