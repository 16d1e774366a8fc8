#include "vyn/model/text/marked_text.h"

#include "core/base/link_address.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/text/text_format.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"

using zbase::tv_stdptr;

QString linkOf(KTextFontBase *font)
{
    const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(font->GetHyperlink()));
    tv_stdptr<IKActionSettingImpl> click;
    tv_stdptr<IKHyperlink> link;
    if (!actions || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click
        || FAILED(click->GetHyperlink(link.put())) || !link)
        return {};
    return safeAddress(toQString(link->GetAddress()));
}

std::vector<MarkedRange> markedRangesOf(AbstractTextStream *text, const TxBeanGCPRange &range)
{
    std::vector<MarkedRange> found;
    TxBeanGCPRange run;
    for (int at = range.start; at < range.end(); at = run.end()) {
        tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            break;
        const auto number = [&font](uint32_t id) { return int(font->GetPropA(id, nullptr)); };
        TextMarks marks;
        if (!number(Chp::Math))
            marks = { number(Chp::Position), number(Chp::Bold) > 0, number(Chp::Italic) > 0, number(Chp::Underline) > 0, number(Chp::Strike) > 0, linkOf(font.get()) };
        const int end = qMin(run.end(), range.end());
        if (!found.empty() && found.back().marks == marks)
            found.back().range.length = end - found.back().range.start;
        else
            found.push_back({ { at, end - at }, marks });
    }
    return found;
}

ParagraphNumber paragraphNumberAt(AbstractTextStream *text, int start)
{
    tv_stdptr<KTextParaBase> format;
    ParagraphNumber number;
    if (FAILED(text->GetCurTextPara(text->LocateParaGCP(start), format.put(), nullptr)) || format->GetListType(nullptr) != TxNumberList)
        return number;
    int list = -1, flag = 0;
    format->GetNoLineNumber(&list, &flag);
    text->GetAutonum(list, flag, start, &number.style, &number.first, 2);
    number.shown = text->GetRenderNumber(start);
    return number;
}
