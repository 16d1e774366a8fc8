/*
 * Carries a changed placeholder text on to the followers that said the same before. remember() has
 * to run before the change, as it notes the old text and who shares it; handOn() then compares,
 * copies the new words and forgets the list.
 */
#include "vyn/model/layouts/handed_on_texts.h"

#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"

#include <algorithm>
#include <utility>

static KTextStreamBase *textOf(const VynIndividualShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape->hasTextFrame() ? shape->textFrame() : nullptr;
    return dynamic_cast<KTextStreamBase *>(frame ? frame->textstream() : nullptr);
}

/// With a mark for each field; null without a text.
static QString lettersOf(const VynIndividualShape *shape)
{
    const KTextStreamBase *text = textOf(shape);
    return text ? text->GetTextBuffer() : QString();
}

// A follower with other words ends its branch: those that follow it aren't looked at.
static void collectAlike(const VynIndividualShape *source, const QString &letters, std::vector<ObjectRef<VynIndividualShape>> &found)
{
    for (VynIndividualShape *follower : placeholderFollowers(source)) {
        if (lettersOf(follower) != letters)
            continue;
        found.emplace_back(follower);
        collectAlike(follower, letters, found);
    }
}

void HandedOnTexts::remember(VynIndividualShape *source)
{
    const QString letters = lettersOf(source);
    // The first call counts: a later one might already see the changed text.
    const bool isKnown = std::any_of(m_texts.begin(), m_texts.end(), [source](const Text &text) { return text.source.get() == source; });
    if (isKnown || letters.isNull())
        return;
    m_texts.push_back({ ObjectRef<VynIndividualShape>(source), letters, {} });
    collectAlike(source, letters, m_texts.back().followers);
}

void HandedOnTexts::handOn()
{
    // The list is emptied first, so a remember() during the copying can't change the one in this
    // loop.
    for (const Text &text : std::exchange(m_texts, {})) {
        if (!text.source->shapeTree() || lettersOf(text.source.get()) == text.before)
            continue;
        for (const auto &follower : text.followers) {
            // Checked again, as the follower may have been removed or rewritten since.
            if (follower->shapeTree() && lettersOf(follower.get()) == text.before)
                copyPlaceholderWords(text.source.get(), follower.get());
        }
    }
}
