// How the program reaches the reader of binary presentations.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"
#include "modules/pptreader/converter.h"
#include "modules/pptreader/deck.h"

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

ENTRY HRESULT filterpluginBuiltinImport(
    uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IUnknown *target)
{
    QByteArray bytes;
    if (!medium || !readMedium(medium, &bytes))
        return STG_E_ACCESSDENIED;
    ppt::DeckFault fault;
    const std::unique_ptr<ppt::Deck> deck = ppt::Deck::open(bytes, {}, &fault);
    if (!deck)
        return fault == ppt::DeckFault::Encrypted ? IoPasswordNeeded : IoUnknownFormat;
    tagFILTERMEDIUM package;
    const KFilterMediumGuardian guardian(package);
    package.kind = MediumStream;
    createStreamOnBytes(ppt::packageOf(*deck), &package.stream);
    KModule reader(QStringLiteral("pptxrw"));
    auto *read = reader.load() ? reader.resolve<FilterTransfer>("filterpluginBuiltinImport") : nullptr;
    constexpr uint32_t AnyPackage = 0xFFF00001;
    return read ? read(AnyPackage, notifier, &package, target) : E_FAIL;
}
