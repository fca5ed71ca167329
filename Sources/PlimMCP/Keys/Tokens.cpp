#include "PlimMCP/Keys/Tokens.h"

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {

std::string randomToken() { return Base::hex(Base::randomBytes(32)); }

std::string tokenHash(std::string_view token) { return Base::hex(System::sha256(token)); }

}  // namespace PlimMCP
