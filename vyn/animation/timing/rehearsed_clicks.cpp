/*
 * Keeps the click times of a slide in one of its tags, as decimal numbers with a single space
 * between them.
 */
#include "vyn/animation/timing/rehearsed_clicks.h"

#include "core/drawing/data_mgr.h"
#include "vyn/model/slides/slide.h"

/// Among the tags of the slide, which other programs keep.
static const QString Name = QStringLiteral("REHEARSEDCLICKS");

std::vector<int> rehearsedClicks(ISlide *slide)
{
    zbase::tv_stdptr<IKTags> tags;
    std::vector<int> times;
    if (!slide || FAILED(slide->getTags(tags.put(), false)) || !tags)
        return times;
    // A piece that is no number becomes 0: "120 x 900" gives 120, 0 and 900.
    for (const QString &time : tags->value(Name).split(QLatin1Char(' '), Qt::SkipEmptyParts))
        times.push_back(time.toInt());
    return times;
}

HRESULT setRehearsedClicks(ISlide *slide, const std::vector<int> &times)
{
    zbase::tv_stdptr<IKTags> tags;
    // Without tags, forgetting the times counts as done, but times to be kept are an error.
    if (FAILED(slide->getTags(tags.put(), !times.empty())) || !tags)
        return times.empty() ? S_OK : E_FAIL;
    if (times.empty())
        return SUCCEEDED(tags->remove(Name)) ? S_OK : S_FALSE;
    QStringList texts;
    for (const int time : times)
        texts += QString::number(time);
    return tags->setValue(Name, texts.join(QLatin1Char(' ')));
}
