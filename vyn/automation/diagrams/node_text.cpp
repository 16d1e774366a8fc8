/*
 * Measures and sets the letter size in one shape's text frame, and searches for the size at which
 * the text fits the box. Tags on the shape note the box size and letter size of the beginning; the
 * search takes its upper bound from them, and present values stand in for missing notes. Without a
 * frame the font size is 0, but sizes and notes need a shape.
 */
#include "vyn/automation/diagrams/node_text.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/text/font_info.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_services.h"
#include "core/text/text_view_hit.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/model/units/unit_tags.h"

using namespace drawing;

namespace {

constexpr char OriginSize[] = "DIAGRAMNODESIZE", OriginFontSize[] = "DIAGRAMNODEFONTSIZE";

}

NodeText::NodeText(AbstractShape *box)
    : m_box(box)
    , m_frame(box ? box->textFrame() : nullptr)
{
}

bool NodeText::isEmpty() const
{
    return !m_frame || !m_frame->hasText();
}

int NodeText::fontSize() const
{
    // The font scale counts too: letters of 480 twips at a scale of 0.5 give 12.
    return m_frame ? qRound(txLargestLetter(m_frame->ensureTextStream()) * m_frame->fontScale() / TwipsPerPoint) : 0; // as seen
}

HRESULT NodeText::setFontSize(int size)
{
    return m_frame ? IKFontInfo(TextTarget({ wholeText(m_frame) })).SetFontSize(size) : E_FAIL;
}

HRESULT NodeText::scale(float factor)
{
    return TextTarget({ wholeText(m_frame) }).changeRuns([=](IKTextFont *font, const TextPiece &) {
        int size = 0;
        font->GetSize(&size);
        // Rounds to whole points: 240 twips are 12 points, times 0.6 is 7.2, so 7 points or 140
        // twips are set.
        return font->SetSize(std::max(Smallest, int(float(size / TwipsPerPoint) * factor + 0.5f)) * int(TwipsPerPoint));
    });
}

int NodeText::fittingFontSize() const
{
    AbstractTextframeVisual *visual = m_frame ? m_frame->textVisual() : nullptr;
    const int now = fontSize();
    if (!visual || !now || !visual->viewHit())
        return now;
    const QSize began = originSize(), size = this->size();
    // The side that grew less decides: from 100 x 50 to 200 x 75 gives 1.5.
    const double growth = began.isEmpty() ? 1 : std::min(double(size.width()) / began.width(), double(size.height()) / began.height());
    const QSize page = visual->getStreamPage().size().toSize();
    // A shrunk box counts as growth 1, so the search still starts from the original size.
    int low = Smallest, high = std::max(low, int(originFontSize() * std::max(growth, 1.0)));
    while (low < high) {
        // Rounded up, or low 17 and high 18 would give 17 again and the loop would never end.
        const int middle = (low + high + 1) / 2;
        // Relative to the size seen now: at scale 1 and 24 points, trying 12 sets 0.5.
        visual->setTrialScale(m_frame->fontScale() * middle / now, 0);
        visual->viewHit()->_ClearRender();
        if (visual->viewHit()->IsFitted({ 0, 0, page.width(), page.height() }))
            low = middle;
        else
            high = middle - 1;
    }
    visual->setTrialScale(-1, 0);
    visual->viewHit()->_ClearRender();
    // The size is only returned, not set.
    return low;
}

QSize NodeText::size() const
{
    return (m_box->extents() / EmuPerPoint).toSize();
}

QSize NodeText::originSize() const
{
    const QStringList sides = note(OriginSize).split(QLatin1Char(' '));
    // A note reads "120 80"; a missing one doesn't split into two parts.
    return sides.size() == 2 ? QSize(sides[0].toInt(), sides[1].toInt()) : size();
}

HRESULT NodeText::setOriginSize(const QSize &size)
{
    return setNote(OriginSize, QStringLiteral("%1 %2").arg(size.width()).arg(size.height()));
}

int NodeText::originFontSize() const
{
    const int size = note(OriginFontSize).toInt();
    return size > 0 ? size : fontSize();
}

HRESULT NodeText::setOriginFontSize(int size)
{
    // At least 1, since originFontSize takes 0 for a missing note.
    return setNote(OriginFontSize, QString::number(qBound(Smallest, size, Largest)));
}

bool NodeText::hasHint() const
{
    const auto *frame = dynamic_cast<const VynTextFrame *>(m_frame);
    return frame && frame->textBoxType() != TextBoxType::None;
}

HRESULT NodeText::setHint(bool on)
{
    auto *frame = dynamic_cast<VynTextFrame *>(m_frame);
    return frame ? frame->setTextBoxType(on ? TextBoxType::Body : TextBoxType::None), S_OK : E_FAIL;
}

QString NodeText::note(const char *name) const
{
    return beautify::ShapeTags(m_box).value(name);
}

HRESULT NodeText::setNote(const char *name, const QString &value)
{
    zbase::tv_stdptr<IKTags> tags;
    return SUCCEEDED(m_box->GetTags(tags.put(), 1)) && tags ? tags->setValue(QLatin1String(name), value) : E_FAIL;
}
