// The browser begins the count of a new passkey at one. What the vault has kept counts nothing and answers with zero,
// which sites take for a copied key then; so it begins at zero here. Nothing signs the count of a new passkey unless
// the site asks for proof of who made it. Nor does the vault keep keys of another kind than ES256, which many sites
// would like better, and the browser can make.
function asTheVault() {
  const create = CredentialsContainer.prototype.create, count = [33, 37], kept = {type: 'public-key', alg: -7};
  CredentialsContainer.prototype.create = async function(wish) {
    if (!wish || !wish.publicKey) return create.call(this, wish);
    const kinds = [...wish.publicKey.pubKeyCredParams || []];
    if (kinds.length && !kinds.some(each => each.type === kept.type && Number(each.alg) === kept.alg)) {
      throw new DOMException('No passkey of the kinds that the site takes can be made here.', 'NotSupportedError');
    }
    const made = await create.call(this,
      {...wish, publicKey: {...wish.publicKey, attestation: 'none', pubKeyCredParams: [kept]}});
    const data = new Uint8Array(made.response.getAuthenticatorData());
    const whole = new Uint8Array(made.response.attestationObject), at = whole.length - data.length;
    if (data.every((byte, i) => whole[at + i] === byte)) {
      data.fill(0, ...count);
      whole.subarray(at).fill(0, ...count);
    }
    return made;
  };
}
