/*
 * Keeps the owners of text frames and looks the frames up again on every call, so a deleted shape
 * or a frame made later is taken into account. The constructors fill the owner list, and
 * framesOf() then walks it for both frames() and makeFrames(). texts() builds on frames() and so
 * reads without making anything.
 */
#include "vyn/automation/shapes/text/text_frames.h"

#include "core/drawing/shape_range.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"

using namespace drawing;

TextFrames::TextFrames(const QList<AbstractShape *> &shapes)
{
    QList<AbstractShape *> leaves;
    _gatherShapes(rangeOf(shapes).get(), GatherLeaves, leaves);
    for (AbstractShape *shape : leaves) {
        if (canAddText(shape))
            m_owners.emplace_back(shape);
    }
}

TextFrames::TextFrames(IKTextFrame *const *frames, int count)
{
    for (int i = 0; i < count; ++i) {
        AbstractTextFrame *frame = frames[i] ? frames[i]->textFrameObject() : nullptr;
        // The shape is stored in place of its frame where there is one; a frame with another
        // parent stands for itself. Null entries are dropped, so count() can be lower than the
        // count passed in.
        auto *shape = frame ? dynamic_cast<AbstractShape *>(frame->getParent()) : nullptr;
        if (shape)
            m_owners.emplace_back(shape);
        else if (frame)
            m_owners.emplace_back(frame);
    }
}

static QList<AbstractTextFrame *> framesOf(const std::vector<ObjectRef<AbstractModel>> &owners, bool make)
{
    QList<AbstractTextFrame *> frames;
    for (const auto &owner : owners) {
        if (!documentOf(owner.get()))
            continue;
        auto *shape = dynamic_cast<AbstractShape *>(owner.get());
        // An owner that is no shape must be a frame, since the constructors store nothing else;
        // the static_cast relies on that.
        AbstractTextFrame *frame = !shape ? static_cast<AbstractTextFrame *>(owner.get())
            : make                        ? shape->makeTextFrame()
                                          : shape->textFrame();
        if (frame && frame->isInUse())
            frames.append(frame);
    }
    return frames;
}

QList<AbstractTextFrame *> TextFrames::frames() const
{
    return framesOf(m_owners, false);
}

QList<AbstractTextFrame *> TextFrames::makeFrames() const
{
    return framesOf(m_owners, true);
}

QList<AbstractShape *> TextFrames::shapes() const
{
    QList<AbstractShape *> shapes;
    for (const auto &owner : m_owners) {
        auto *shape = dynamic_cast<AbstractShape *>(owner.get());
        if (shape && documentOf(shape))
            shapes.append(shape);
    }
    return shapes;
}

std::vector<zbase::tv_stdptr<IKTextRange>> TextFrames::texts() const
{
    std::vector<zbase::tv_stdptr<IKTextRange>> texts;
    for (AbstractTextFrame *frame : frames()) {
        zbase::tv_stdptr<IKTextRange> text;
        // Frames without a text service or range are skipped, so positions here need not match
        // those in frames().
        if (frame->HasTextService() && SUCCEEDED(frame->GetTextRange(text.put())) && text)
            texts.push_back(text);
    }
    return texts;
}

IKDocument *TextFrames::document() const
{
    for (const auto &owner : m_owners) {
        if (IKDocument *document = documentOf(owner.get()))
            return document;
    }
    return nullptr;
}
