// How the program reaches the reader of binary presentations.
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/read_contents.h"
#include "core/base/stream.h"
#include "core/markup/content_events.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/runtime/gpcrypt.h"
#include "modules/pptreader/converter.h"
#include "modules/pptreader/deck.h"
#include "modules/pptreader/own_tags.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>

using zbase::tv_stdptr;

/// It is saved as it was opened.
static void keepPasswords(IPresentation *presentation, const QString &toOpen, const PasswordVerifier &toModify)
{
    // Either value is passed on only where it holds something: an empty open password changes
    // nothing, and a verifier without an algorithm counts as none.
    const auto passwords = passwordsOf(presentation);
    if (passwords && !toOpen.isEmpty())
        passwords->setOpenPassword(toOpen);
    if (passwords && !toModify.algorithm.isEmpty())
        passwords->setModifyVerifier(toModify);
}

// Takes the check for the password to modify from one of two places in the document's list. A
// record under kModifyTag wins and gives algorithm, salt, hash and spins as stored. Without it, a
// plain password under ___PPT10 is turned into a verifier by a DocumentPasswords object.
static PasswordVerifier modifyVerifier(const ppt::Deck &deck)
{
    constexpr int PlainPassword = 3;
    const ppt::Record list = deck.document().find(ppt::RtList), lock = taggedRecord(list, ppt::kModifyTag);
    const auto text = [&lock](int kind) { return lock.find(ppt::RtString, kind).string(); };
    // Salt and hash lie in their records as Base64 text and are decoded here; algorithm and spins
    // are read as they stand.
    const auto bytes = [&text](int kind) { return QByteArray::fromBase64(text(kind).toLatin1()); };
    if (lock)
        return { text(ppt::HashAlgorithm), bytes(ppt::HashSalt), bytes(ppt::HashValue), text(ppt::HashSpins).toLongLong() };
    const QString plain = taggedRecord(list, "___PPT10").find(ppt::RtString, PlainPassword).string();
    const auto passwords = zbase::adoptPtr(createDocumentPasswords());
    if (!plain.isEmpty())
        passwords->setModifyPassword(plain);
    return passwords->modifyVerifier();
}

namespace {

/// The package that was made of a binary file, and what only the finished presentation can take.
class PreparedDeck final : public zbase::KUnknown<IKPrepared> {
public:
    // The package goes first, and any answer of its own but S_OK is passed on unchanged. After
    // S_OK, addLayouts works on the same target with the same number of seconds, and where it
    // answers false the caller gets S_FALSE instead.
    HRESULT fillSome(IUnknown *target, double seconds) override
    {
        const HRESULT result = package->fillSome(target, seconds);
        const auto presentation = zbase::queryInterface<IPresentation>(result == S_OK ? target : nullptr);
        return presentation && !ppt::addLayouts(presentation.get(), &converted, seconds) ? S_FALSE : result;
    }
    HRESULT fill(IUnknown *target, IKFilterEventNotify *notifier) override
    {
        const HRESULT result = package->fill(target, notifier);
        const auto presentation = zbase::queryInterface<IPresentation>(target);
        // This moves converted away. Calls of fillSome, which hands it to addLayouts, therefore
        // have to come before fill.
        if (SUCCEEDED(result) && presentation)
            ppt::finishImport(presentation.get(), std::move(converted));
        if (SUCCEEDED(result) && presentation)
            keepPasswords(presentation.get(), password, toModify);
        if (SUCCEEDED(result))
            tellDamage(damage, fileName, notifier);
        if (SUCCEEDED(result) && isShortened)
            tellShortened(fileName, notifier);
        return result;
    }

    tv_stdptr<IKPrepared> package;
    ppt::ConvertedDeck converted;
    QString password, fileName;
    PasswordVerifier toModify;
    QStringList damage;
    bool isCutOff = false, isShortened = false;
};

/// An open file, or what another program has in memory.
struct DeckBytes {
    /// S_OK, NotHandled: the file is something else.
    HRESULT open(const tagFILTERMEDIUM &medium)
    {
        constexpr char Compound[] = "\xD0\xCF\x11\xE0";
        // Bytes from memory aren't looked at here. If they hold no deck, Deck::open says so later
        // with NotADeck.
        if (medium.kind != MediumFile)
            return readMedium(&medium, &bytes) ? S_OK : STG_E_ACCESSDENIED;
        file.setFileName(bstrToQString(medium.name));
        if (!openToRead(file))
            return NotHandled;
        const QByteArray beginning = file.peek(8);
        const bool isEncoded = zrt::gpcrypt::IsEncoded(beginning);
        if (!isEncoded && !beginning.startsWith(Compound))
            return NotHandled;
        // Where the contents aren't wanted, bytes stays empty and the file stays open at its
        // start, since peek doesn't move it. An encoded file is read whole in any case, because
        // Decode works on bytes.
        if (!isEncoded && !ReadContents::areWanted(file.fileName()))
            return S_OK;
        file.close();
        return readMedium(&medium, &bytes) ? S_OK : STG_E_ACCESSDENIED;
    }
    // Whether the file is still open decides: open() closes it before it fills bytes. Ask for the
    // device after decoding, as the buffer takes the bytes as they are then. The device belongs to
    // this object, which must outlive its use.
    QIODevice *device()
    {
        if (file.isOpen())
            return &file;
        buffer.setData(bytes);
        buffer.open(QIODevice::ReadOnly);
        return &buffer;
    }

    QFile file;
    QByteArray bytes;
    QBuffer buffer;
};

}

static HRESULT prepareDeck(IKFilterEventNotify *notifier, const tagFILTERMEDIUM &medium, IBreakIO *work, ppt::Deck::Pictures pictures, PreparedDeck *prepared)
{
    DeckBytes source;
    const HRESULT opened = source.open(medium);
    if (opened != S_OK)
        return opened;
    // This is what remains when there is no notifier to ask: the password is then null and the
    // caller learns that one is needed.
    HRESULT answer = IoPasswordNeeded;
    const auto ask = [&](int attempt) {
        KVariant value;
        answer = notifier ? notifier->onEvent(IKFilterEventNotify::OpenPassword, ZVALUE(attempt), &value) : answer;
        // A refused question gives a null string, which also ends the asking in Deck::open. The
        // last answer stays in prepared, so after success it is the one that fitted.
        prepared->password = SUCCEEDED(answer) ? value.toQString() + QLatin1String("") : QString();
        return prepared->password;
    };
    // Without a cipher every password would be wrong.
    const bool isEncoded = zrt::gpcrypt::IsEncoded(source.bytes);
    if (isEncoded && !zrt::gpcrypt::IsLoaded())
        return IoCipherModuleMissing;
    // Nobody is asked for an empty password.
    if (isEncoded && !zrt::gpcrypt::Decode({}, source.bytes)) {
        // After a password that doesn't fit, answer tells the two cases apart: where the question
        // itself failed, the loop ends, else it is put again with the next number. E_FAIL stands
        // for a user who gave up.
        for (int attempt = 0; !zrt::gpcrypt::Decode(ask(attempt), source.bytes); ++attempt) {
            if (FAILED(answer))
                return answer == E_FAIL ? IoStoppedByUser : answer;
        }
    }
    ppt::DeckFault fault;
    const std::unique_ptr<ppt::Deck> deck = ppt::Deck::open(source.device(), pictures, ask, &fault);
    if (!deck && fault == ppt::DeckFault::NotADeck)
        return NotHandled;
    if (!deck && fault == ppt::DeckFault::Encrypted)
        return answer == E_FAIL ? IoStoppedByUser : FAILED(answer) ? answer : IoPasswordNeeded;
    if (!deck)
        return fault == ppt::DeckFault::UnknownLock ? IoCipherA : IoUnknownFormat;
    if (work && work->IsCancelled())
        return IoStoppedByUser;
    tagFILTERMEDIUM package;
    const KFilterMediumGuardian guardian(package);
    package.kind = MediumStream;
    prepared->converted = ppt::convert(*deck, work, wantsAll(notifier));
    prepared->toModify = modifyVerifier(*deck);
    prepared->isCutOff = deck->isCutOff();
    prepared->damage = prepared->converted.damage;
    prepared->isShortened = prepared->converted.isShortened;
    if (prepared->isCutOff)
        prepared->damage.prepend(cutOffText());
    if (medium.kind == MediumFile)
        prepared->fileName = QFileInfo(bstrToQString(medium.name)).fileName();
    // A cancel during the conversion ends here, before a stream is made or the other module is
    // loaded.
    if (work && work->IsCancelled())
        return IoStoppedByUser;
    // Only the package's bytes are taken out; the rest of converted stays for addLayouts and
    // finishImport.
    createStreamOnBytes(std::exchange(prepared->converted.package, {}), &package.stream);
    KModule reader(QStringLiteral("pptxrw"));
    auto *prepare = reader.load() ? reader.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    const HRESULT result = prepare ? prepare(0, notifier, &package, work, prepared->package.put()) : E_FAIL;
    // By now the file is known to be a deck, so NotHandled, which would mean that it is something
    // else, must not reach the caller.
    return result == NotHandled ? IoUnknownFormat : result;
}

MODULE_ENTRY HRESULT filterpluginImportPrepare(
    uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IBreakIO *work, IKPrepared **out)
{
    if (!medium || !out)
        return E_INVALIDARG;
    const auto prepared = zbase::adoptPtr(new PreparedDeck);
    const HRESULT result = prepareDeck(notifier, *medium, work, ppt::Deck::Pictures::Read, prepared.get());
    // The caller gets a reference of its own. With any other result, out is left as it was.
    if (result == S_OK)
        *out = tv_stdptr<IKPrepared>(prepared.get()).detach();
    return result;
}

/// Photos are most of a file, and nobody asks whether they can be shown.
MODULE_ENTRY HRESULT filterpluginImportCheck(const tagFILTERMEDIUM *medium, IBreakIO *work)
{
    const auto prepared = zbase::adoptPtr(new PreparedDeck);
    const HRESULT result = medium ? prepareDeck(nullptr, *medium, work, ppt::Deck::Pictures::LeaveOut, prepared.get()) : E_INVALIDARG;
    // Prepare accepts a deck that is cut off and lists that as damage; the check turns the same
    // deck down.
    return result == S_OK && prepared->isCutOff ? IoUnknownFormat : result;
}
