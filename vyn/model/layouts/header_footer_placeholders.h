#pragma once
// Date, slide number, footer and header placeholders, which masters hand on to layouts and slides.
#include "core/store/property_bag.h"
#include "core/text/text_stream_face.h"
#include "vyn/model/shapes/placeholder.h"

#include <map>
#include <optional>
#include <vector>

class KTextStreamBase;
class VynIndividualShape;
struct IMasterBase;
struct ISlideBase;

namespace drawing {
class AbstractShape;
}

bool isHeaderFooterPlaceholder(const drawing::AbstractShape *shape);

/// Those of a master or layout that its slides show.
std::vector<VynIndividualShape *> GetHeadersFooters(IMasterBase *master);
/// The page gets a copy of each source whose kind it lacks.
void AddHeadersFooters(ISlideBase *page, const std::vector<VynIndividualShape *> &sources);
/// The layout's own take the text of the master's; those that the master doesn't show go.
void copyHeaderFooterDataToLayout(ISlideBase *layout, const std::vector<VynIndividualShape *> &sources);
/// A layout from elsewhere shows its own as its new master does: text, look and place.
void followHeadersFooters(ISlideBase *layout);
/// The number of a slide says what that of its new layout does, if it did so on the former. "2 / 20" loses its total only when
/// the slide is from elsewhere: here it is still right.
void followSlideNumber(ISlideBase *former, ISlideBase *slide, bool isFromElsewhere);

/// Makes the shape a placeholder like the source, with the source's text.
void copyPlaceholderWithIndex(const VynIndividualShape *source, VynIndividualShape *target, uint32_t index);
/// Replaces the target's text. False when the source has none.
bool copyPlaceholderText(const VynIndividualShape *source, VynIndividualShape *target);
/// The same, in the look that the target's text has now; each word that stays keeps its own.
bool copyPlaceholderWords(const VynIndividualShape *source, VynIndividualShape *target);
/// For a page, and all that follow it, which just got the words of the header and footer of another one: numbers among them are fields there, too,
/// and say each page's own.
void alignFields(ISlideBase *page, ISlideBase *source);

/// Where one text differs from another: from its first other letter to its last one.
struct ChangedWords {
    int start, removed, added;

    /// The letter of the old text whose look one of the new text takes.
    int likeness(int position) const;
};
ChangedWords changedWords(const QString &before, const QString &after);

/// How the headers and footers of a slide look, before it follows another layout.
class FooterLooks {
public:
    explicit FooterLooks(ISlideBase *slide);

    /// They keep their words and what people formatted by hand, and otherwise look as new ones of the slide's layout do.
    void follow() const;

private:
    struct Letters {
        TxBeanGCPRange range;
        zav::KPropertyBagRef look; ///< what differs from the design
    };
    struct Own {
        int length = 0; ///< of the text
        std::optional<int> alignment;
        std::vector<Letters> letters;
    };
    static void putBack(const Own &own, KTextStreamBase *text);

    ISlideBase *const m_slide;
    std::map<const VynIndividualShape *, Own> m_own;
};
