/*
 * Hides bytes with AES-256 in GCM mode and computes SHA-256 digests. hide and bringBack do the
 * work for both kinds of keys and ask a callback for the key, handing it the bytes that begin with
 * the head: Encode and Decode derive it from a password, Seal and Unseal from an X25519 exchange.
 * The caller's bytes are replaced after the last step has succeeded, so a failure leaves them as
 * they were. Digest and digestOfFile stand apart from this.
 */
#include "core/runtime/gpcrypt.h"

#include <QCryptographicHash>
#include <QFile>

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <memory>

// Such bytes are: Mark, salt, start value, what is hidden, and the seal that tells whether all of it is right.
static constexpr char Mark[] = "\x89VYC1\r\n\x1a";
// The head takes 8 + 16 + 12 = 36 bytes. With the seal, hidden bytes are 52 longer than the plain
// ones; Seal adds another 32 for a public key.
static constexpr int MarkSize = 8, SaltSize = 16, StartSize = 12, SealSize = 16, KeySize = 32, Head = MarkSize + SaltSize + StartSize;

static const unsigned char *read(const QByteArray &bytes, int at = 0)
{
    return reinterpret_cast<const unsigned char *>(bytes.constData()) + at;
}

static unsigned char *write(QByteArray &bytes, int at = 0)
{
    return reinterpret_cast<unsigned char *>(bytes.data()) + at;
}

static QByteArray keyOf(const QString &password, const QByteArray &head)
{
    // The number isn't stored with the bytes. Changing it gives other keys, and what was hidden
    // before can't be opened any more.
    constexpr int Rounds = 210000; // a tenth of a second, for whoever guesses, too
    // An "ä" may come as one character or as "a" with a combining mark. Composing them first gives
    // the same bytes and so the same key for both.
    const QByteArray text = password.normalized(QString::NormalizationForm_C).toUtf8();
    QByteArray key(KeySize, Qt::Uninitialized);
    const bool isMade = PKCS5_PBKDF2_HMAC(text.constData(), text.size(), read(head, MarkSize), SaltSize, Rounds, EVP_sha512(), KeySize, write(key)) == 1;
    // Empty tells hide and bringBack that there is no key, and they fail before they touch the
    // cipher.
    return isMade ? key : QByteArray();
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

bool zrt::gpcrypt::IsLoaded()
{
    return EVP_get_cipherbyname("AES-256-GCM");
}

bool zrt::gpcrypt::IsEncoded(const QByteArray &bytes)
{
    return bytes.startsWith(QByteArray(Mark, MarkSize));
}

/// makeKey: from the head, which is never the same twice.
template <class MakeKey> static bool hide(QByteArray &bytes, const MakeKey &makeKey)
{
    QByteArray all(Head + bytes.size() + SealSize, '\0');
    std::copy_n(Mark, MarkSize, all.data());
    // Salt and start value lie side by side, so one call fills the 28 bytes. GCM must not meet the
    // same start value twice under one key. They have to be there before makeKey, which reads the
    // head.
    if (RAND_bytes(write(all, MarkSize), SaltSize + StartSize) != 1)
        return false;
    const QByteArray key = makeKey(all);
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int done = 0;
    // The order matters: the seal can be fetched after the final step, not before. The first done
    // is the length written so far and tells the final step where to go on.
    const bool isDone = !key.isEmpty() && EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, read(key), read(all, MarkSize + SaltSize)) == 1
        && EVP_EncryptUpdate(cipher.get(), write(all, Head), &done, read(bytes), bytes.size()) == 1
        && EVP_EncryptFinal_ex(cipher.get(), write(all, Head + done), &done) == 1
        && EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, SealSize, write(all, all.size() - SealSize)) == 1;
    if (isDone)
        bytes = all;
    return isDone;
}

template <class MakeKey> static bool bringBack(QByteArray &bytes, const MakeKey &makeKey)
{
    // Negative for fewer than 52 bytes. Exactly 52 is valid and stands for hidden bytes that were
    // empty.
    const int size = bytes.size() - Head - SealSize;
    if (size < 0 || !zrt::gpcrypt::IsEncoded(bytes))
        return false;
    const QByteArray key = makeKey(bytes);
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    // The seal is copied since the call that sets it wants a pointer that isn't const.
    QByteArray plain(size, '\0'), seal = bytes.right(SealSize);
    int done = 0;
    // Decrypted bytes already stand in plain before the seal is compared, which happens in the
    // final step. Until that has succeeded they may be wrong and must not be handed out. The seal
    // has to be set before it.
    const bool isDone = !key.isEmpty() && EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, read(key), read(bytes, MarkSize + SaltSize)) == 1
        && EVP_DecryptUpdate(cipher.get(), write(plain), &done, read(bytes, Head), size) == 1
        && EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, SealSize, write(seal)) == 1
        && EVP_DecryptFinal_ex(cipher.get(), write(plain, done), &done) == 1;
    if (isDone)
        bytes = plain;
    return isDone;
}

bool zrt::gpcrypt::Encode(const QString &password, QByteArray &bytes)
{
    return hide(bytes, [&](const QByteArray &head) { return keyOf(password, head); });
}

bool zrt::gpcrypt::Decode(const QString &password, QByteArray &bytes)
{
    return bringBack(bytes, [&](const QByteArray &head) { return keyOf(password, head); });
}

bool zrt::gpcrypt::VerifyPasswd(const QString &password, const QByteArray &bytes)
{
    // Decode works in place, so it gets a copy. This costs as much as really opening the bytes,
    // including all rounds for the key.
    QByteArray copy = bytes;
    return Decode(password, copy);
}

using Key = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

// Null when the bytes don't have the 32 that such a key needs; publicOf and sharedKey both test
// for that.
static Key secretOf(const QByteArray &bytes)
{
    return Key(EVP_PKEY_new_raw_private_key(EVP_PKEY_X25519, nullptr, read(bytes), size_t(bytes.size())), EVP_PKEY_free);
}

static QByteArray publicOf(const Key &key)
{
    QByteArray bytes(KeySize, Qt::Uninitialized);
    size_t size = KeySize;
    return key && EVP_PKEY_get_raw_public_key(key.get(), write(bytes), &size) == 1 ? bytes : QByteArray();
}

/// The same for both sides. Each has its own secret key and the other one's public key.
static QByteArray sharedKey(const Key &own, const QByteArray &other, const QByteArray &fresh, const QByteArray &head)
{
    const Key their(EVP_PKEY_new_raw_public_key(EVP_PKEY_X25519, nullptr, read(other), size_t(other.size())), EVP_PKEY_free);
    const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> work(own ? EVP_PKEY_CTX_new(own.get(), nullptr) : nullptr, EVP_PKEY_CTX_free);
    QByteArray secret(KeySize, Qt::Uninitialized);
    size_t size = KeySize;
    if (!their || !work || EVP_PKEY_derive_init(work.get()) != 1 || EVP_PKEY_derive_set_peer(work.get(), their.get()) != 1
        || EVP_PKEY_derive(work.get(), write(secret), &size) != 1)
        return {};
    // Only the head may go in from what the callback gets: in hide zeros follow it, in bringBack
    // the hidden bytes, and the two sides would arrive at different keys. The salt in it makes the
    // key a new one for each message.
    return QCryptographicHash::hash(secret + fresh + head.left(Head), QCryptographicHash::Sha256);
}

zrt::gpcrypt::KeyPair zrt::gpcrypt::NewKeyPair()
{
    // An X25519 secret key is simply 32 random bytes; the public one is computed from it.
    QByteArray secret(KeySize, Qt::Uninitialized);
    const QByteArray known = RAND_bytes(write(secret), KeySize) == 1 ? publicOf(secretOf(secret)) : QByteArray();
    return known.isEmpty() ? KeyPair() : KeyPair { known, secret };
}

QByteArray zrt::gpcrypt::PublicKeyOf(const QByteArray &secretKey) { return publicOf(secretOf(secretKey)); }

bool zrt::gpcrypt::Seal(const QByteArray &publicKey, QByteArray &bytes)
{
    // A pair for this one message. Its secret half is dropped at the end, its public half travels
    // in front, as Unseal needs it for the same key. Should making the pair fail, secretOf gets
    // empty bytes, no key comes about and hide fails.
    const KeyPair fresh = NewKeyPair();
    const bool isDone = hide(bytes, [&](const QByteArray &head) { return sharedKey(secretOf(fresh.secretKey), publicKey, fresh.publicKey, head); });
    // Mark now begins at byte 32, so IsEncoded doesn't recognize sealed bytes until Unseal has cut
    // the key off.
    if (isDone)
        bytes.prepend(fresh.publicKey);
    return isDone;
}

bool zrt::gpcrypt::Unseal(const QByteArray &secretKey, QByteArray &bytes)
{
    // With fewer than 32 bytes the rest is empty, which bringBack refuses. The key from the front
    // serves twice below: as the other side's public key and as part of what is hashed.
    const QByteArray fresh = bytes.left(KeySize);
    QByteArray rest = bytes.mid(KeySize);
    const bool isDone = bringBack(rest, [&](const QByteArray &head) { return sharedKey(secretOf(secretKey), fresh, fresh, head); });
    if (isDone)
        bytes = rest;
    return isDone;
}

zrt::gpcrypt::Digest::Digest()
    : m_state(EVP_MD_CTX_new(), EVP_MD_CTX_free)
{
    EVP_DigestInit_ex(m_state.get(), EVP_sha256(), nullptr);
}

void zrt::gpcrypt::Digest::add(const QByteArray &bytes) { EVP_DigestUpdate(m_state.get(), bytes.constData(), size_t(bytes.size())); }

QByteArray zrt::gpcrypt::Digest::result()
{
    // Room for the longest digest there is; size then says 32 for SHA-256, which makes 64 letters.
    QByteArray bytes(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    EVP_DigestFinal_ex(m_state.get(), write(bytes), &size);
    return bytes.left(int(size)).toHex();
}

QByteArray zrt::gpcrypt::digestOfFile(const QString &path)
{
    constexpr qint64 Piece = 1 << 20;
    QFile file(path);
    Digest digest;
    if (!file.open(QFile::ReadOnly))
        return {};
    // Pieces of 1 MiB, so that a large file never lies in memory as a whole.
    for (QByteArray piece = file.read(Piece); !piece.isEmpty(); piece = file.read(Piece))
        digest.add(piece);
    // read() gives an empty piece at the end and on errors alike. Without this test a file that
    // broke off would get the digest of its beginning.
    return file.error() == QFile::NoError ? digest.result() : QByteArray();
}
