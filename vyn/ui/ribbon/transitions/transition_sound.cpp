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

QString text(const char *source, const char *key)
{
    return NamedText { "vyn_vyncore", source, key }.text();
}

/// Of all selected slides; of kind -1 when they differ.
SlideSound selectedSound()
{
    SlideSound mixed;
    mixed.kind = -1;
    return transitions::common(transitions::selected(), mixed, [](const SlideTransition &own) { return own.sound; });
}

class SoundItem : public KGalleryModelAbstractItem {
public:
    SoundItem(KGalleryAbstractModel *model, const QString &name)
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
        const int left = place.right() + px(6), room = rect.right() - left;
        painter->drawText(QRect(left, rect.top(), room, rect.height()), Qt::AlignVCenter | Qt::AlignLeft,
            painter->fontMetrics().elidedText(text(), Qt::ElideRight, room));
    }
};

/// No sound, those of the presentation, those of the program, and what leads to others.
class KxVynSoundGalleryComboBox : public KGalleryComboBox {
public:
    KxVynSoundGalleryComboBox(QWidget *parent, KCommand *command)
        : KGalleryComboBox(parent)
        , m_owner(command)
    {
        constexpr int AllRows = 26;
        setMaxViewNum(AllRows);
        setPopupWidth(qRound(KQIVStyle::dpiScaled(200)));
        setModel(new KGalleryAbstractModel(KxApplication::coreApplication(), this));
        model()->setColumns(1);
    }
    void refresh()
    {
        const SlideSound now = selectedSound();
        if (m_shown && *m_shown == now && model()->count())
            return;
        m_shown = now;
        if (m_sounds.find(now) < 0 || !model()->count())
            fill();
        setCurrentIndex(m_sounds.find(now), false);
        update();
    }
    void showPopup() override
    {
        fill();
        KGalleryComboBox::showPopup();
    }

protected:
    void itemChosen(int index) override
    {
        SlideSound chosen = m_sounds.sound(index);
        if (index >= m_sounds.otherSound()) {
            setCurrentIndex(m_sounds.find(*m_shown), false);
            hidePopup();
        }
        if (index > m_sounds.otherSound()) {
            const bool loops = !m_shown->loops;
            transitions::change([loops](SlideTransition &own) { own.sound.loops = loops && own.sound.kind == SlideSound::Plays; });
            return;
        }
        if (index == m_sounds.otherSound()) {
            chosen = askForSound(window());
            if (chosen.kind == SlideSound::None)
                return;
        }
        transitions::change([&chosen](SlideTransition &own) {
            const bool loops = own.sound.loops && chosen.kind == SlideSound::Plays;
            own.sound = chosen;
            own.sound.loops = loops;
        });
        refresh();
        playChangedTransition();
    }

private:
    void fill()
    {
        m_sounds = SoundListHolder(selection::presentation());
        model()->clear();
        for (int i = 0; i < m_sounds.count(); ++i)
            model()->addElement(new SoundItem(model(), m_sounds.name(i)));
        const SlideSound now = m_shown.value_or(SlideSound());
        auto *loop = new SoundItem(model(), text("Loop until next sound", "VY_SOUNDEFFECT_LoopSound"));
        model()->addElement(loop);
        loop->setEnabled(now.kind == SlideSound::Plays || now.kind < 0);
        if (now.loops)
            loop->setIcon(KApplication::loadIcon(QStringLiteral("check")));
        model()->setDirty(false);
        setCurrentIndex(m_sounds.find(now), false);
    }

    KCommand *m_owner;
    std::optional<SlideSound> m_shown;
    SoundListHolder m_sounds;
};

class KxVynSlideTransSoundCommand : public KCommand {
public:
    using KCommand::KCommand;
    void update() override
    {
        setEnabled(transitions::canChange());
        SlideSound now = selectedSound();
        if (!(std::exchange(m_sound, now) == now))
            notifyChanged();
    }
    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *box = new KxVynSoundGalleryComboBox(parent, this);
        connect(this, &KCommand::changed, box, [box] { box->refresh(); });
        box->refresh();
        return new KLabelledControl(this, box, parent);
    }

private:
    SlideSound m_sound;
};

const KCommandRegistration<KxVynSlideTransSoundCommand, KxMainWindow> sound(u"KxVynSlideTransSoundCommand");

}
