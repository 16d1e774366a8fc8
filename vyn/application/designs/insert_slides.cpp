#include "vyn/application/designs/insert_slides.h"

#include "core/base/strings.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QHash>

#include <map>

using zbase::tv_stdptr;

/// Links name slides by numbers that mean others here. Those to slides that stayed behind lead nowhere.
static void leadToCopies(IPresentation *source, IPresentation *target, IKHyperlinkMgr *links, int firstNew, const QHash<int, int> &numbers)
{
    for (int i = firstNew; i < links->GetCount(); ++i) {
        tv_stdptr<IKHyperlink> link;
        links->GetItem(i, link.put());
        const QString place = toQString(link->GetSubAddress());
        const int comma = place.indexOf(QLatin1Char(',')), number = place.leftRef(comma).toInt();
        // Others are places of another file, or words such as the next slide.
        if (!toQString(link->GetAddress()).isEmpty() || number <= 0)
            continue;
        const int now = numbers.value(number);
        if (!now && hasSharedSlide(target, number, getSlideTitleText(slideOfNumber(source, number))))
            continue;
        link->SetSubAddress(now ? wstr(QString::number(now) + place.midRef(comma)) : nullptr);
    }
}

HRESULT insertSlides(const std::vector<ISlide *> &sources, KPresentation *target, int position, bool withDesign)
{
    IMaster *beside = masterOf(target->slides()->item(qMax(0, position - 1)));
    if (!beside)
        beside = target->designs()->masterItem(0);
    tv_stdptr<IKHyperlinkMgr> links;
    HRESULT hr = target->hyperlinkManager(links.put());
    if (FAILED(hr))
        return hr;
    const int knownLinks = links->GetCount();
    QHash<int, int> numbers;
    std::map<IMaster *, IMaster *> designs;
    for (ISlide *source : sources) {
        IMaster *master = beside;
        if (withDesign && masterOf(source)) {
            IMaster *&own = designs[masterOf(source)];
            hr = own ? S_OK : applyDesign(target, masterOf(source), { DesignUse::None, 0 }, {}, &own);
            if (FAILED(hr))
                return hr;
            master = own;
        }
        auto *layout = dynamic_cast<ISlideLayout *>(source->getFollowedSlide());
        ISlideLayout *match = master && layout ? master->findMatchLayout(layout) : nullptr;
        tv_stdptr<ISlideLayout> copy;
        if (!match && master && layout && SUCCEEDED(DuplicateLayout(master, layout, copy.put())))
            match = copy.get();
        tv_stdptr<ISlide> slide;
        hr = copySlide(source, match, position++, slide.put());
        if (FAILED(hr))
            return hr;
        numbers.insert(numberOf(source), numberOf(slide.get()));
    }
    if (!sources.empty())
        leadToCopies(sources.front()->getPresentation(), target, links.get(), knownLinks, numbers);
    return S_OK;
}
