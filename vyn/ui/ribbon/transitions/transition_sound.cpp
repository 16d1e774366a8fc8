// What is heard when the selected slides come.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/command_widgets.h"
#include "core/app/gallery/gallery_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "vyn/animation/timing/sound_list.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/ui/dialogs/media/sound_file.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include <QPainter>

#include <optional>

namespace {

QString text(const char *source)
{
    return NamedText(source).text();
}

/// Of all selected slides; of kind -1 when they differ.
KEzuSoundEffect selectedSound()
{
    // The kind -1 is no real sound. It stands for slides that differ, and addFixedItems() tests
    // for it with kind < 0.
    KEzuSoundEffect mixed;
    mixed.kind = -1;
    return transitions::common(transitions::selected(), mixed, [](const KEzuSlideTransition &own) { return own.sound; });
}

// A row with room for an icon and a name. The sounds have no icon set here; the row for looping
// uses it as its check mark.
class KxVynSlideTransSoundsItem : public KGalleryModelAbstractItem {
public:
    KxVynSlideTransSoundsItem(KGalleryAbstractModel *model, const QString &name)
        : KGalleryModelAbstractItem(model)
    {
        setText(name);
    }

    QSize sizeHint(ViewType) const override { return QSize(px(190), px(24)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        const QRect place(rect.left() + px(4), rect.center().y() - px(8), px(16), px(16));
        icon().paint(painter, place, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        painter->setPen(isEnabled() ? c.text : c.disabled);
        // The name starts after the icon's place even when there is no icon, so the names line up.
        // Unscaled and from a left edge of 0, the icon takes 4 to 19 and the text begins at 25.
        const int left = place.right() + px(6), room = rect.right() - left;
        painter->drawText(QRect(left, rect.top(), room, rect.height()), Qt::AlignVCenter | Qt::AlignLeft,
            painter->fontMetrics().elidedText(text(), Qt::ElideRight, room));
    }
};

/// No sound, those of the presentation, those of the program, and what leads to others.
class KxVynSoundGalleryComboBox : public KComboBoxBase<KGalleryComboBox> {
public:
    explicit KxVynSoundGalleryComboBox(QWidget *parent)
        : KComboBoxBase(parent)
    {
        setMaxViewNum(10);
        setPopupWidth(qRound(KQIVStyle::dpiScaled(200)));
        // The box is the parent of the model and deletes it along with itself.
        setModel(new KGalleryAbstractModel(KxApplication::coreApplication(), this));
        model()->setColumns(1);
    }
    void refresh()
    {
        const KEzuSoundEffect now = selectedSound();
        // Nothing to do when the same sound is shown already and the list has entries. Before the
        // first call m_shown is empty, so that one gets past this.
        if (m_shown && *m_shown == now && model()->count())
            return;
        m_shown = now;
        // The list is built anew when it is empty or doesn't know the sound, as may happen after
        // another file was chosen. The index is looked up after that, since it belongs to the new
        // list.
        if (m_sounds.find(now) < 0 || !model()->count())
            fill();
        setCurrentIndex(m_sounds.find(now), false);
        update();
    }
    void showPopup() override
    {
        // Filled at each opening, so that the list shows the sounds the presentation has now.
        fill();
        KGalleryComboBox::showPopup();
    }

protected:
    void itemChosen(int index) override
    {
        // The index fits m_sounds because fill() adds the names in that order, starting at 0.
        take(m_sounds.sound(index));
        hidePopup();
    }
    void addFixedItems(KFixedScrollGalleryView *views) override
    {
        const KEzuSoundEffect now = m_shown.value_or(KEzuSoundEffect());
        m_other = new KxVynSlideTransSoundsItem(views->fixedModel(), text("Other Sound..."));
        m_loop = new KxVynSlideTransSoundsItem(views->fixedModel(), text("Loop until next sound"));
        // Looping makes sense for a sound that plays. It is also offered when the slides differ,
        // as some of them may have one.
        m_loop->setEnabled(now.kind == KEzuSoundEffect::Plays || now.kind < 0);
        if (now.loops)
            m_loop->setIcon(KApplication::loadIcon(QStringLiteral("check")));
        views->insertFixedViewItem(0, m_other);
        views->insertFixedViewItem(1, m_loop);
    }
    void onFixedItemClicked(KGalleryModelAbstractItem *item) override
    {
        // Both values are read before the popup closes. m_shown has a value by now, because
        // createPocketWidget() refreshes the box as soon as it is made.
        const bool isLoop = item == m_loop, loops = !m_shown->loops;
        hidePopup();
        if (isLoop) {
            // Each slide is judged by its own sound. If one of two selected slides plays a sound
            // and the other has none, the first one loops and the second doesn't.
            transitions::change([loops](KEzuSlideTransition &own) { own.sound.loops = loops && own.sound.kind == KEzuSoundEffect::Plays; });
            return;
        }
        const KEzuSoundEffect chosen = askForSound(window());
        // None means that no sound was picked, and the slides keep what they have.
        if (chosen.kind != KEzuSoundEffect::None)
            take(chosen);
    }

private:
    void take(const KEzuSoundEffect &chosen)
    {
        transitions::change([&chosen](KEzuSlideTransition &own) {
            // This must be read before the sound is replaced, which overwrites it. A slide that
            // looped goes on looping with the new sound, but not when the new choice is silence.
            const bool loops = own.sound.loops && chosen.kind == KEzuSoundEffect::Plays;
            own.sound = chosen;
            own.sound.loops = loops;
        });
        // The box reads the sound back from the slides, so it shows what they have now rather than
        // what was clicked.
        refresh();
        playChangedTransition();
    }
    void fill()
    {
        m_sounds = SoundListHolder(selection::presentation());
        model()->clear();
        // The loop ends before the entry for other sounds, which stands with the fixed ones below
        // the list instead.
        for (int i = 0; i < m_sounds.otherSound(); ++i)
            model()->addElement(new KxVynSlideTransSoundsItem(model(), m_sounds.name(i)));
        model()->setDirty(false);
        setCurrentIndex(m_sounds.find(m_shown.value_or(KEzuSoundEffect())), false);
    }

    // Set each time the fixed entries are made, and used to tell which of them was clicked.
    KxVynSlideTransSoundsItem *m_other = nullptr, *m_loop = nullptr; ///< of the open list
    std::optional<KEzuSoundEffect> m_shown;
    SoundListHolder m_sounds;
};

// Watches the sound of the selected slides and tells its boxes when it changes. The boxes read the
// sound themselves and make the changes, so the command just keeps the last one for comparison.
class KxVynSlideTransSoundCommand : public KCommand {
public:
    using KCommand::KCommand;
    void update() override
    {
        setEnabled(transitions::isTransitionEditable());
        KEzuSoundEffect now = selectedSound();
        // The new sound is stored and compared with the former one in one step. Without the
        // comparison the boxes would be refreshed with each update.
        if (!(std::exchange(m_sound, now) == now))
            notifyChanged();
    }
    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *box = new KxVynSoundGalleryComboBox(parent);
        // The box is the context of the connection, which therefore ends when the box is deleted.
        connect(this, &KCommand::changed, box, [box] { box->refresh(); });
        // The first refresh can't wait for a change, since the sound may stay the same for long.
        box->refresh();
        return new KLabelledControl(this, box, parent);
    }

private:
    KEzuSoundEffect m_sound;
};

const KCommandRegistration<KxVynSlideTransSoundCommand, KxMainWindow> sound(u"KxVynSlideTransSoundCommand");

}
