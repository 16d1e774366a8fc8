// What is heard when the selected slides come.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/command_widgets.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/gallery_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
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
    enum Role { Sound, OtherSound, Loop };

    SoundItem(KGalleryAbstractModel *model, const QString &name, const SlideSound &sound, Role role = Sound)
        : KGalleryModelAbstractItem(model)
        , sound(sound)
        , role(role)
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

    const SlideSound sound; ///< without data for those that come with the program
    const Role role;

private:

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
        if (indexOf(now) < 0)
            fill();
        setCurrentIndex(indexOf(now), false);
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
        const auto *item = static_cast<SoundItem *>(model()->element(index));
        SlideSound chosen = item->sound;
        if (item->role != SoundItem::Sound)
            setCurrentIndex(indexOf(*m_shown), false);
        if (item->role == SoundItem::Loop) {
            hidePopup();
            const bool loops = !m_shown->loops;
            transitions::change([loops](SlideTransition &own) { own.sound.loops = loops && own.sound.kind == SlideSound::Plays; });
            return;
        }
        if (item->role == SoundItem::OtherSound) {
            hidePopup();
            chosen = askForSound();
            if (chosen.kind == SlideSound::None)
                return;
        } else if (chosen.kind == SlideSound::Plays && !chosen.data) {
            chosen = soundOfFile(findBuiltInSound(chosen.name)->path());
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
        model()->clear();
        const auto add = [this](const QString &name, const SlideSound &sound, SoundItem::Role role = SoundItem::Sound) {
            auto *item = new SoundItem(model(), name, sound, role);
            model()->addElement(item);
            return item;
        };
        add(text("[No Sound]", "VY_SOUNDEFFECT_NOSOUND"), {});
        add(text("[Stop Previous Sound]", "VY_SOUNDEFFECT_STOP"), { SlideSound::StopsPrevious });
        if (IPresentation *presentation = selection::presentation()) {
            for (const SlideSound &sound : ownSounds(presentation))
                add(sound.name, sound);
        }
        for (const BuiltInSound &sound : builtInSounds())
            add(sound.name.text(), { SlideSound::Plays, QLatin1String(sound.file) });
        const SlideSound now = m_shown.value_or(SlideSound());
        const QIcon check = KApplication::loadIcon(QStringLiteral("check"));
        add(text("Other Sound...", "VY_SOUNDEFFECT_OTHER"), {}, SoundItem::OtherSound);
        SoundItem *loop = add(text("Loop until next sound", "VY_SOUNDEFFECT_LoopSound"), {}, SoundItem::Loop);
        loop->setEnabled(now.kind == SlideSound::Plays || now.kind < 0);
        if (now.loops)
            loop->setIcon(check);
        model()->setDirty(false);
        setCurrentIndex(indexOf(now), false);
    }
    int indexOf(const SlideSound &sound) const
    {
        const bool isBuiltIn = sound.kind == SlideSound::Plays && findBuiltInSound(sound.name);
        for (int i = 0; i < model()->count(); ++i) {
            const auto *item = static_cast<SoundItem *>(model()->element(i));
            if (item->role == SoundItem::Sound && item->sound.kind == sound.kind
                && (isBuiltIn ? item->sound.name == sound.name : item->sound.isSameAs(sound)))
                return i;
        }
        return -1;
    }
    SlideSound askForSound()
    {
        const QString path = askForFile(window(), text("Add Sound", "VY_OTHERSOUND"),
            { QCoreApplication::translate("KxVynSoundGalleryComboBox", "Sound Files (*.wav)") });
        if (path.isEmpty())
            return {};
        const SlideSound sound = soundOfFile(path);
        if (sound.kind == SlideSound::Plays && !QFileInfo(path).suffix().compare(QLatin1String("wav"), Qt::CaseInsensitive))
            return sound;
        zMessageBox(window(), QCoreApplication::translate("KxVynSoundGalleryComboBox",
            "“%1” can't be played with a slide. Choose a sound file in the format WAV.").arg(QDir::toNativeSeparators(path)),
            {}, BoxWarning);
        return {};
    }

    KCommand *m_owner;
    std::optional<SlideSound> m_shown;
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
