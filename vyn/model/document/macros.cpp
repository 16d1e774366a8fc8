#include "vyn/model/document/macros.h"

#include "core/store/raw_parts.h"
#include "vyn/model/document/presentation.h"

static const QLatin1String kType("urn:vyn:relationships/macros");

bool isMacroPart(const QString &relationshipType)
{
    return relationshipType == kType || relationshipType.endsWith(QLatin1String("/vbaProject"));
}

static const zav::RawParts::Part *partOf(const zav::RawParts &kept)
{
    for (const zav::RawParts::Part &part : kept.parts()) {
        if (part.name == kType)
            return &part;
    }
    return nullptr;
}

QString macrosOf(KPresentation *presentation)
{
    const zav::RawParts::Part *part = partOf(presentation->getRecord()->rawParts());
    return part ? QString::fromUtf8(part->bytes->read()) : QString();
}

HRESULT setMacros(KPresentation *presentation, const QString &text)
{
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    zav::RawParts kept = presentation->getRecord()->rawParts();
    QString owner = QStringLiteral("relationships#macros");
    if (const zav::RawParts::Part *old = partOf(kept)) {
        owner = old->owner;
        kept.remove(owner, kType);
    }
    if (!text.isEmpty())
        kept.append({ owner, kType, QStringLiteral("application/javascript"),
            zbase::byteSource(text.toUtf8(), QStringLiteral("ppt/macros.js")) });
    return presentation->getRecord()->setRawParts(kept);
}

QStringList macroParts(KPresentation *presentation)
{
    QStringList found;
    for (const zav::RawParts::Part &part : presentation->getRecord()->rawParts().parts()) {
        if (isMacroPart(part.name))
            found.append(part.name);
    }
    return found;
}

HRESULT removeMacroPart(KPresentation *presentation, const QString &relationshipType)
{
    if (!presentation->canEdit())
        return E_ACCESSDENIED;
    zav::RawParts kept = presentation->getRecord()->rawParts();
    for (const zav::RawParts::Part &part : presentation->getRecord()->rawParts().parts()) {
        if (part.name == relationshipType)
            kept.remove(part.owner, part.name);
    }
    return presentation->getRecord()->setRawParts(kept);
}
