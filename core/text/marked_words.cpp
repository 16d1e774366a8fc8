/*
 * Colours letters, and changes the ink of those that hardly stand out from a coloured highlight.
 * txKeepMarkedSeen goes through a range one font run at a time and hands the runs that need it to
 * setInk. The new ink is a colour name of the scheme, not a fixed value.
 */
#include "core/text/marked_words.h"

#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"

#include <algorithm>

using drawing::Color;

void setInk(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::Color &ink, int how)
{
    const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(ink)));
    zav::KPropertyBagRef color(getDefaultTextPropTable());
    color.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
    text->SetTextProp(run, color.get(), how, 0, 0, nullptr);
}

void txKeepMarkedSeen(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    constexpr double Seen = 1.5;
    TxBeanGCPRange run;
    for (int at = range.start; at < range.end(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        // An empty run would keep the loop at the same place for ever, so it ends the walk.
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length || !font->theme())
            return;
        // Cut to the range before any continue, as the loop steps on from run.end(): a run from 0
        // to 30 in a range from 5 to 20 becomes 5 to 20.
        run = { at, std::min(run.end(), range.end()) - at };
        const drawing::SchemeColorInterpreter colors = font->theme()->colorInterpreter();
        const auto fillOf = [&](uint32_t id) { return drawing::innerOf<drawing::DlFill>(font->GetPropA(id, nullptr)); };
        const drawing::Fill highlight = fillOf(Chp::Highlight), ink = fillOf(Chp::TextColor);
        if (highlight.type() != drawing::FillSolid || ink.type() != drawing::FillSolid)
            continue;
        const QColor mark = drawing::FillFetcher(colors, highlight).fillColor(), color = drawing::FillFetcher(colors, ink).fillColor();
        const auto seen = [&](Color::SchemeColor name) { return drawing::contrast(Color(name).toRgb(colors), mark); };
        if (!drawing::isGrey(mark) && color.rgb() != mark.rgb() && drawing::contrast(color, mark) < Seen)
            setInk(text, run, Color(seen(Color::Text1) > seen(Color::Background1) ? Color::Text1 : Color::Background1), TxMerge);
    }
}
