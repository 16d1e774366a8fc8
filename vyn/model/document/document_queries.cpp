/*
 * Tells whether a reference is relative and which custom shows a presentation has. Both questions
 * about shows start from customShowsOf and read its null as having none.
 */
#include "vyn/model/document/document_queries.h"

#include "core/base/strings.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/slide_show_settings.h"

#include <QRegularExpression>

using zbase::tv_stdptr;

bool isRelativeReference(const QString &reference)
{
    // Two slashes or backslashes in any mix count as absolute, one alone doesn't: "/a" is
    // relative, "//server/a" isn't.
    static const QRegularExpression absolute(QStringLiteral("^([/\\\\]{2}|[a-z]:|(file|https?|mailto|ftp|nntp|mms|news|ed2k):)"),
        QRegularExpression::CaseInsensitiveOption);
    return !absolute.match(reference).hasMatch();
}

tv_stdptr<INamedSlideShows> customShowsOf(IPresentation *presentation)
{
    tv_stdptr<ISlideShowSettings> settings;
    tv_stdptr<INamedSlideShows> shows;
    if (presentation && SUCCEEDED(presentation->getSlideShowSettings(settings.put())) && settings)
        settings->GetNamedSlideShows(shows.put());
    return shows;
}

QStringList customShowNames(IPresentation *presentation)
{
    QStringList names;
    const auto shows = customShowsOf(presentation);
    int count = 0;
    if (shows)
        shows->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        // A show whose name can't be read is left out, so a place in this list need not be the
        // index of the show.
        if (SUCCEEDED(shows->GetItem(i, show.put())) && SUCCEEDED(show->GetName(&name)))
            names.append(toQString(name));
    }
    return names;
}

bool hasCustomShow(IPresentation *presentation, const QString &name)
{
    const auto shows = customShowsOf(presentation);
    tv_stdptr<INamedSlideShow> show;
    return shows && SUCCEEDED(shows->FindByName(wstr(name), show.put()));
}
