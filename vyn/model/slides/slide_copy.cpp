#include "vyn/model/slides/slide_copy.h"

#include "core/drawing/shape.h"
#include "core/store/atom.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <QHash>
#include <QRegularExpression>

using drawing::AbstractShape;

namespace {

using Ids = QHash<QByteArray, QByteArray>;

void noteIds(const AbstractModel *source, const AbstractModel *copy, Ids &ids)
{
    const auto *from = dynamic_cast<const AbstractShape *>(source), *to = dynamic_cast<const AbstractShape *>(copy);
    if (from && to)
        ids.insert(QByteArray::number(from->id()), QByteArray::number(to->id()));
    for (int i = 0; i < source->getChildCount() && i < copy->getChildCount(); ++i)
        noteIds(source->children()[size_t(i)], copy->children()[size_t(i)], ids);
}

void copyShapes(ISlideBase *source, ISlideBase *copy, Ids &ids)
{
    const auto all = [](AbstractShape *) { return true; };
    // A new page comes with placeholders of its own.
    for (AbstractShape *shape : collectSlideShapes(copy, all))
        shape->getParent()->removeChild(shape);
    for (const AbstractShape *shape : collectSlideShapes(source, all)) {
        if (const AbstractShape *made = copyShapeTo(copy, shape))
            noteIds(shape, made, ids);
    }
}

/// Animations name the shapes that they move.
QByteArray renamed(const QByteArray &timing, const Ids &ids)
{
    static const QRegularExpression target(QStringLiteral("spid=\"(\\d+)\""));
    const QString text = QString::fromUtf8(timing);
    QByteArray result;
    int done = 0;
    for (auto matches = target.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        const QByteArray old = match.captured(1).toLatin1();
        result += text.midRef(done, match.capturedStart(1) - done).toUtf8() + ids.value(old, old);
        done = match.capturedEnd(1);
    }
    return result + text.midRef(done).toUtf8();
}

void copyMovement(ISlideBase *source, ISlideBase *copy, const Ids &ids)
{
    zav::KDTDAtom *from = source->getRecord(), *to = copy->getRecord();
    if (!from || !to || from->rawParts().isEmpty())
        return;
    zav::RawParts parts = to->rawParts();
    for (const char *name : { "transition", "timing" }) {
        const auto *part = from->rawParts().find(name, name);
        if (!part || !part->bytes)
            continue;
        zav::RawParts::Part own = *part;
        own.bytes = zbase::byteSource(renamed(part->bytes->read(), ids));
        parts.remove(own.owner, own.name);
        parts.append(own);
    }
    to->setRawParts(parts);
}

}

HRESULT duplicateSlide(ISlide *source, int index, ISlide **out)
{
    return source ? copySlide(source, source->getFollowedSlide(), index, out) : E_INVALIDARG;
}

HRESULT copySlide(ISlide *source, ISlideBase *layout, int index, ISlide **out)
{
    if (!source || !layout || !out)
        return E_INVALIDARG;
    *out = nullptr;
    IPresentation *target = layout->getPresentation();
    int id = 0;
    layout->getSlideId(&id);
    const HRESULT hr = target->slides()->insert(index, id, out, 0);
    if (FAILED(hr))
        return hr;
    ISlide *copy = *out;
    copyPageLook(source, copy);
    copy->setHidden(source->isHidden());
    const WCHAR *name = nullptr;
    if (target != source->getPresentation() && SUCCEEDED(source->getName(&name)))
        copy->setName(name);
    Ids ids;
    copyShapes(source, copy, ids);
    copyMovement(source, copy, ids);
    INotesPage *notes = source->getNotesPage(), *copiedNotes = copy->getNotesPage();
    if (notes && copiedNotes)
        copyShapes(notes, copiedNotes, ids);
    const QSizeF was = slideSize(source->getPresentation()), is = slideSize(target);
    if (was != is && !was.isEmpty() && !is.isEmpty())
        KSlideScale(was, is, ScaleSlideMode::Fit).updateSlideShapeState(copy);
    return S_OK;
}
