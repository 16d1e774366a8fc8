#include "vyn/model/textview/master_notes_visuals.h"

#include "core/base/units.h"
#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/model/textedit/typing_rules.h"
#include "vyn/model/textview/text_view_hit.h"

#include <QGuiApplication>
#include <QScreen>

HRESULT PlaceholderMstVisual::draw(zpt::PainterExt *painter, DrawContent *content)
{
    if (hasText())
        drawIcons(painter);
    return PlaceholderVisual::draw(painter, content);
}

// --------------------------------------------------------------------------------------------------------------- notes

QMargins VynNotespageTextFrameVisual::notesPageTextGap()
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    const double dotsX = screen ? screen->physicalDotsPerInchX() : 96,
                 dotsY = screen ? screen->physicalDotsPerInchY() : 96;
    const auto twips = [](int pixels, double dots) { return dots > 1 ? qRound(pixels / dots * 1440) : 0; };
    const NotesTextLook &look = NotesTextLook::current();
    return { twips(look.leftGap, dotsX), twips(look.topGap, dotsY), twips(look.leftGap, dotsX), 0 };
}

QMargins VynNotespageTextFrameVisual::textInset() const
{
    return notesPageTextGap() * EmuPerTwip; // EMU
}

ITextStream *VynNotespageTextFrameVisual::getITextStreamForRender() const
{
    AbstractTextStream *text = getTextStream();
    if (!text)
        return nullptr;
    m_text.setText(text);
    m_text.setOnDark(getContext()->getLayoutType() == PresenterNotesView);
    return &m_text;
}

KTextViewHitBase *VynNotespageTextFrameVisual::createTextViewHit(const QRect &region, int flags)
{
    return createNotesPageTextViewHit(this, region, unsigned(flags), 0, 0);
}

HRESULT VynNotespageTextFrameVisual::createTextFilterHelper(IKTextHost *host, IKTextEdit **out)
{
    return createSlideTextEditor<KNotesPageTxFilterHelper>(this, host, out);
}

VynTextFrameVisual::Prompt VynNotespageTextFrameVisual::prompt() const
{
    const bool canEdit = getContext()->getLayoutType() != PresenterNotesView;
    return { NamedText(canEdit ? "Click to add notes" : "No Notes").text() };
}
