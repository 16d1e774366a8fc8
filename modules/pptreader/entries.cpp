// How the program reaches the reader of binary presentations.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/markup/content_events.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "modules/pptreader/converter.h"
#include "modules/pptreader/deck.h"
#include "modules/pptreader/timing.h"
#include "vyn/model/document/presentation.h"

using zbase::tv_stdptr;

#define ENTRY extern "C" __attribute__((visibility("default")))

ENTRY HRESULT filterpluginFormatCorrect(tagFILTERMEDIUM *medium, ZVALUE, uint32_t *id)
{
    constexpr uint32_t Format = 0xFFF00011;
    QByteArray bytes;
    ppt::DeckFault fault = ppt::DeckFault::NotADeck;
    if (!readMedium(medium, &bytes) || (!ppt::Deck::open(bytes, {}, &fault) && fault == ppt::DeckFault::NotADeck))
        return NotHandled;
    if (id)
        *id = Format;
    return S_OK;
}

/// It is saved as it was opened.
static void keepPassword(IUnknown *target, const QString &password)
{
    tv_stdptr<IUnknown> holder;
    if (const auto presentation = zbase::queryInterface<IPresentation>(target))
        presentation->getCryptDocument(holder.put());
    if (const auto passwords = holder.query<IKDocumentPasswords>())
        passwords->setOpenPassword(password);
}

ENTRY HRESULT filterpluginBuiltinImport(
    uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IUnknown *target)
{
    QByteArray bytes;
    if (!medium || !readMedium(medium, &bytes))
        return STG_E_ACCESSDENIED;
    QString password;
    HRESULT answer = IoPasswordNeeded;
    const auto ask = [&](int attempt) {
        KVariant value;
        answer = notifier ? notifier->onEvent(IKFilterEventNotify::OpenPassword, ZVALUE(attempt), &value) : answer;
        password = SUCCEEDED(answer) ? value.toQString() + QLatin1String("") : QString();
        return password;
    };
    ppt::DeckFault fault;
    const std::unique_ptr<ppt::Deck> deck = ppt::Deck::open(bytes, ask, &fault);
    if (!deck && fault == ppt::DeckFault::Encrypted)
        return answer == E_FAIL ? IoStoppedByUser : FAILED(answer) ? answer : IoPasswordNeeded;
    if (!deck)
        return fault == ppt::DeckFault::UnknownLock ? IoCipherA : IoUnknownFormat;
    tagFILTERMEDIUM package;
    const KFilterMediumGuardian guardian(package);
    package.kind = MediumStream;
    std::vector<ppt::OldAnimation> animations;
    createStreamOnBytes(ppt::packageOf(*deck, &animations), &package.stream);
    KModule reader(QStringLiteral("pptxrw"));
    auto *read = reader.load() ? reader.resolve<FilterTransfer>("filterpluginBuiltinImport") : nullptr;
    constexpr uint32_t AnyPackage = 0xFFF00001;
    const HRESULT result = read ? read(AnyPackage, notifier, &package, target) : E_FAIL;
    const auto presentation = zbase::queryInterface<IPresentation>(target);
    if (SUCCEEDED(result) && presentation)
        ppt::addOldAnimations(presentation.get(), std::move(animations));
    if (SUCCEEDED(result) && !password.isEmpty())
        keepPassword(target, password);
    return result;
}
