// The passwords of a presentation, for scripts.
#include "vyn/application/presentation/passwords.h"

#include "core/base/answer.h"
#include "core/markup/document_passwords.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>

#include <algorithm>

using zbase::tv_stdptr;

namespace {

/// How files are encrypted. Nothing weaker is offered.
constexpr char Provider[] = "AES";
constexpr int KeyLengths[] = { 128, 192, 256 };
/// What scripts read. Setting it back keeps the password.
constexpr char Hidden[] = "********";

QString algorithmWith(int keyLength)
{
    // 256 gives AES-256. SetPasswordEncryptionOptions compares with this text exactly, case
    // included.
    return QStringLiteral("AES-%1").arg(keyLength);
}

}

HRESULT tryPassword(const PasswordVerifier &verifier, const QString &password, bool *fits)
{
    // The work owns its result and copies of both inputs, so it touches nothing of this stack
    // frame even if it should run on after people stop it.
    const auto answer = std::make_shared<bool>(false);
    const auto find = [answer, verifier, password] { *answer = isPasswordOf(verifier, password); };
    const HRESULT hr = findOut(QCoreApplication::translate("vyn_vynuil", "Checking the password"), find);
    *fits = hr == S_OK && *answer;
    // When the work was stopped, fits is false as well; callers must look at the result to tell
    // that from a wrong password.
    return hr;
}

HRESULT KVPresentation::get_Password(BSTR *result)
{
    // The mask comes back whether or not there is a password, so scripts can't learn from it which
    // is the case.
    return answer(result, Hidden);
}

HRESULT KVPresentation::put_Password(BSTR value)
{
    const auto passwords = passwordsOf(coreDocument());
    const QString text = bstrToQString(value);
    // A script that writes back what it read sends the mask, which must not become the password.
    if (!passwords || passwords->openPassword() == text || text == QLatin1String(Hidden))
        return S_FALSE;
    // With readers, the open password is the key that their locks give out (see setReaders).
    // Another text in its place would no longer be what the locks hold.
    if (!passwords->readers().isEmpty())
        return E_ACCESSDENIED; // each has his own
    passwords->setOpenPassword(text);
    setSaved(false);
    return S_OK;
}

HRESULT KVPresentation::put_WritePassword(BSTR value)
{
    const auto passwords = passwordsOf(coreDocument());
    const QString text = bstrToQString(value);
    if (!passwords || text == QLatin1String(Hidden))
        return S_FALSE;
    const bool hadOne = passwords->hasModifyPassword();
    bool isSame = !hadOne && text.isEmpty();
    // Only a verifier of the old password is at hand, so sameness has to be tried out. Empty text
    // needs no trial: it removes a password that was there and changes nothing where there was
    // none. A trial that is stopped leaves everything as it was.
    const HRESULT tried = hadOne && !text.isEmpty() ? tryPassword(passwords->modifyVerifier(), text, &isSame) : S_OK;
    if (tried != S_OK || isSame)
        return S_FALSE;
    passwords->setModifyPassword(text);
    setSaved(false);
    return S_OK;
}

HRESULT KVPresentation::get_PasswordEncryptionProvider(BSTR *result)
{
    return answer(result, Provider);
}

HRESULT KVPresentation::get_PasswordEncryptionAlgorithm(BSTR *result)
{
    const auto passwords = passwordsOf(coreDocument());
    // Without passwords this fails, while the key length below is then 0.
    return passwords ? answer(result, algorithmWith(passwords->keyBits())) : E_ACCESSDENIED;
}

HRESULT KVPresentation::get_PasswordEncryptionKeyLength(int32_t *result)
{
    const auto passwords = passwordsOf(coreDocument());
    return answer(result, passwords ? passwords->keyBits() : 0);
}

HRESULT KVPresentation::get_PasswordEncryptionFileProperties(VARIANT_BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = VARIANT_TRUE; // they lie in the encrypted package
    return S_OK;
}

/// S_FALSE: it stays as it is.
HRESULT KVPresentation::SetPasswordEncryptionOptions(BSTR provider, BSTR algorithm, int32_t keyLength, VARIANT_BOOL)
{
    const QString wanted = bstrToQString(algorithm);
    // Missing or negative arguments are an error; a well-formed choice that isn't offered only
    // gets S_FALSE.
    if (bstrToQString(provider).isEmpty() || wanted.isEmpty() || keyLength < 0)
        return E_FAIL;
    const auto passwords = passwordsOf(coreDocument());
    // Name and length must agree: AES-256 with 256 passes, AES-256 with 128 doesn't, and AES-512
    // with 512 fails at the list of lengths.
    const bool isOffered = bstrToQString(provider) == QLatin1String(Provider) && wanted == algorithmWith(keyLength)
        && std::find(std::begin(KeyLengths), std::end(KeyLengths), keyLength) != std::end(KeyLengths);
    if (!passwords || !isOffered || passwords->keyBits() == keyLength)
        return S_FALSE;
    passwords->setKeyBits(keyLength);
    setSaved(false);
    return S_OK;
}
