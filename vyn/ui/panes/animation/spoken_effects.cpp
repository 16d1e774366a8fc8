// The list of effects for people who hear it.
#include "core/app/speech/speech.h"
#include "vyn/ui/panes/animation/effect_list.h"

// Presents the lines of the list as spoken parts, with the same indexes as m_lines. It keeps no
// copy and reads the list at each call, so the list must outlive it.
class SpokenEffects final : public Speaking {
public:
    explicit SpokenEffects(const KxVynAnimationList *list)
        : m_list(list)
    {
    }
    int partCount() const override { return int(m_list->m_lines.size()); }
    SpokenPart part(int index) const override
    {
        const auto &line = m_list->m_lines[size_t(index)];
        SpokenPart part;
        part.place = m_list->rectOf(line);
        if (line.kind != KxVynAnimationList::AnimationItem::Effect) {
            // Lines that are no effects are described by their tooltip alone.
            part.name = m_list->rowToolTip(line, KxVynAnimationList::NoPart);
            return part;
        }
        const ItemEffectInfo &own = m_list->row(line);
        // A folded line stands for several targets, so it names their shape rather than the first
        // one's part of it.
        part.name = (line.count > 1 ? own.object : own.target) + QLatin1String(", ") + own.effect;
        part.detail = startKindHint(own.start);
        if (own.start == KEzuEffect::OnClick)
            part.detail += QLatin1Char(' ') + QString::number(own.click);
        part.isSelected = m_list->isSelected(own.id);
        return part;
    }
    int currentPart() const override { return m_list->m_current; }

private:
    const KxVynAnimationList *const m_list;
};

// The variable is there for its initialiser, which registers the class before the list is used.
static const bool speaks = speech::add<KxVynAnimationList, SpokenEffects>();
