// When videos and sounds start, how loud they are and which part of them plays.
#include "core/app/command/command_factory.h"
#include "core/app/command/command_widgets.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/spin_command.h"
#include "core/app/window/main_window.h"
#include "core/app/application/application.h"
#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "core/layer/object.h"
#include "core/runtime/services.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/media/live_page.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QLineEdit>
#include <QTemporaryFile>

namespace {

// Volumes are kept as fractions and shown in hundredths: 0.35 appears as 35.
constexpr double Percent = 100;

// The position in the list is the mode: 0 starts by itself, 1 waits for a click. areIn() and
// comboBoxTriggered() both count on this order.
class KxVynMediaStartModeCommand : public KComboBoxCommand {
public:
    KxVynMediaStartModeCommand(QObject *host, QObject *parent)
        : KComboBoxCommand(host, parent)
    {
        QStringList names;
        for (const char *name : { "Automatically", "On Click" })
            names.append(QCoreApplication::translate("KxVynMediaStartModeCommand", name));
        // The names are handed over as one string parted by semicolons, so a translated name must
        // not contain one.
        setItems(names.join(QLatin1Char(';')));
    }
    void update() override
    {
        setEnabled(media::canChange());
        // If one medium starts by itself and another on a click, neither test holds, and -1 leaves
        // the box without a choice.
        const int mode = areIn(0) ? 0 : areIn(1) ? 1 : -1;
        if (isNeedUpdate() && mode != selectedIndex())
            setSelectedIndex(mode);
    }
    void comboBoxTriggered(const QString &text) override
    {
        const int index = itemList().indexOf(text);
        // A mode that all of them already have makes no new step, and a text that is not in the
        // list gives -1 and is ignored.
        if (index >= 0 && !areIn(index))
            media::change(media::PlaybackStep, [index](KMovieInformation &playback) { playback.startsByItself = index == 0; });
    }

private:
    static bool areIn(int mode)
    {
        return media::areAll([mode](const KMovieInformation &playback) { return playback.startsByItself == (mode == 0); });
    }
};

// A check box for one flag of the playback. The flag is a template argument, so looping, hiding,
// rewinding and filling the screen share this code.
template <bool KMovieInformation::*Value> class CheckCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        setEnabled(media::canChange());
        setCheckState(areOn() ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        // A mixed selection counts as off, so the first click sets the flag for all and the next
        // one clears it for all.
        const bool on = !areOn();
        media::change(Value == &KMovieInformation::isHidden ? media::HideStep : media::PlaybackStep, [on](KMovieInformation &playback) { playback.*Value = on; });
    }

private:
    static bool areOn()
    {
        // Without the first test an empty selection could pass for one in which the flag is set
        // everywhere.
        return !media::selected().isEmpty() && media::areAll([](const KMovieInformation &playback) { return playback.*Value; });
    }
};

// An empty selection passes for videos and for sounds alike, so this needs a second condition that
// something is selected.
bool areAll(bool video)
{
    const auto shapes = media::selected();
    return std::all_of(shapes.begin(), shapes.end(), [video](const drawing::AbstractShape *shape) { return media::isVideo(shape) == video; });
}

class KxVynVideoFullSceenCommand : public CheckCommand<&KMovieInformation::fillsScreen> {
public:
    using CheckCommand::CheckCommand;
    void update() override
    {
        CheckCommand::update();
        // The base class has just set the state, and this only narrows it to selections without
        // sounds.
        setEnabled(isEnabled() && areAll(true));
    }
};

/// Two buttons: a sound ends with its slide (value 1), or goes on behind those that follow (2).
class KxVynAudioAcrossPageRadioCommand : public KRadioButtonCommand {
public:
    using KRadioButtonCommand::KRadioButtonCommand;
    void update() override
    {
        setEnabled(media::canChange() && areAll(false));
        // Neither button is shown as chosen while the command is disabled, for instance when a
        // video is among the selected media.
        setCheckedHint(isEnabled() && areSet());
    }
    void onTriggered() override
    {
        const auto shapes = media::selected();
        // The button that already applies does nothing, so no empty step is made.
        if (shapes.isEmpty() || areSet())
            return;
        // The two buttons are separate objects, and what one of them stores the other has to read.
        // A member would be seen by one button only.
        static ObjectRef<drawing::AbstractShape> last; // one for both buttons
        static int slidesOfLast = AllSlides;
        // Who tries it out gets the same end back.
        const bool isLast = shapes.size() == 1 && shapes.first() == last.get();
        // A single sound heard on 5 slides is set to 1 by the first button, which stores the 5;
        // the second button then gives it 5 again. A sound that was not the last one stored plays
        // to the end of the presentation instead.
        media::change(goesOn() ? media::MoreSlidesStep : media::OneSlideStep, [&](KMovieInformation &playback) {
            if (!goesOn() && playback.slides > 1) {
                last = shapes.last();
                slidesOfLast = playback.slides;
            }
            playback.slides = !goesOn() ? 1 : isLast ? slidesOfLast : slidesToTheEnd();
        });
    }
    QWidget *createPocketWidget(QWidget *parent) override { return new KCommandRadioButton(this, parent); }

private:
    // Both buttons are made from this class, and only their "value" property tells them apart.
    bool goesOn() const { return property("value").toInt() == 2; }
    static int slidesToTheEnd()
    {
        const auto slide = selection::slide();
        // On a master, or without a slide, there is no place to count from, so the sound is set to
        // go on behind all slides.
        if (!slide || slide->isMasterKind())
            return AllSlides;
        int index = 0, count = 0;
        slide->getIndex(&index);
        selection::presentation()->slides()->getCount(&count);
        // The index counts from 0: with 10 slides and index 7, the slides 7, 8 and 9 make 3. On
        // the last slide the count would be 1, which areSet() takes for a sound that ends there,
        // so at least 2 are given.
        return qMax(2, count - index); // also behind slides that come after the last one
    }
    bool areSet() const
    {
        // More than one slide means going on, the same border that onTriggered() uses when it
        // decides whether to store the old number.
        return media::areAll([this](const KMovieInformation &playback) { return goesOn() == (playback.slides > 1); });
    }
};

/// Heard behind all slides from here on, and not seen.
class KxVynBackgroundMusicCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        setEnabled(media::canChange() && areAll(false));
        setCheckState(isEnabled() && media::isBackgroundMusic() ? Qt::Checked : Qt::Unchecked);
    }
    // Switching on stores how the last selected sound played before; switching off gives that
    // sound its old settings back and sets these four values of the others to their defaults.
    void onTriggered() override
    {
        const auto shapes = media::selected();
        // Asked once before the change, since the answer would turn over while the sounds are
        // being altered.
        const bool ends = media::isBackgroundMusic();
        if (!ends && !shapes.isEmpty())
            m_last = shapes.last();
        int index = 0;
        // The number of slides is taken from the slide of the first selected sound and used for
        // all of them.
        const int all = shapes.isEmpty() ? 0 : slidesOfMusic(getSlideBase(shapes.first()));
        media::change(media::MusicStep, [&](KMovieInformation &playback) {
            // The counter pairs each call with an entry of shapes, so this depends on
            // media::change visiting the sounds in the order in which media::selected() lists
            // them.
            const bool isLast = shapes[index++] == m_last.get();
            // The copy must be made before the assignments below overwrite what it is meant to
            // keep.
            if (!ends && isLast)
                m_before = playback;
            const KMovieInformation other = ends && isLast ? m_before : KMovieInformation();
            // When music begins, all three flags become true whatever they were. A sound that
            // started on a click and did not loop gets both of these back when it ends.
            playback.startsByItself = !ends || other.startsByItself;
            playback.loops = !ends || other.loops;
            playback.isHidden = !ends || other.isHidden;
            playback.slides = ends ? other.slides : all;
        });
    }

private:
    ObjectRef<drawing::AbstractShape> m_last; ///< that plays in the background since then
    // The settings of m_last before it became music. They belong to this command object, so the
    // entry in the menu keeps its own copy, unlike the statics of the two radio buttons.
    KMovieInformation m_before;
};

/// In the menu of a single sound.
class KxVynBackgroundMusicCommand_PopupMenu : public KxVynBackgroundMusicCommand {
public:
    using KxVynBackgroundMusicCommand::KxVynBackgroundMusicCommand;
    void update() override
    {
        KxVynBackgroundMusicCommand::update();
        // The entry disappears for videos and for several sounds, while the button outside of the
        // menu is only disabled for videos.
        setVisible(media::selected().size() == 1 && areAll(false));
    }
};

class KxVynMediaPlayCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        const drawing::AbstractShape *shape = media::single();
        setEnabled(shape);
        // A medium may have no graph, and then it counts as not playing, so the button offers
        // Play.
        IKMediaGraph *graph = shape ? KVApplication::getInstance()->activePresentation()->media().find(shape) : nullptr;
        const bool plays = graph && graph->GetState() == IKMediaGraph::Playing;
        setText(plays ? QCoreApplication::translate("KxVynMediaPlayCommand", "Pause") : QCoreApplication::translate("KxVynMediaPlayCommand", "Play"));
        setIcon(KApplication::loadIcon(plays ? QStringLiteral("MediaPause") : QStringLiteral("MediaPlay")));
    }
    void onTriggered() override
    {
        // A web page on the slide is tried first, and the ordinary playback is toggled only if
        // that call did not deal with the shape.
        if (!toggleWebPageOnSlide(media::single()))
            media::togglePlay();
    }
};

class KxVynEditVideoCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    // The trim dialog works on one medium, so several selected ones disable the command even when
    // each could be changed.
    void update() override { setEnabled(media::canChange() && media::selected().size() == 1); }
    void onTriggered() override { runDialog(media::TrimDialog, nullptr); }
};

/// Hands what is spoken to an add-on that writes it down.
class KxVynVideoToolMedia2WordCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        const auto shapes = media::selected();
        // The order matters: the count is checked before first() is used, and the linked file is
        // looked for only if the presentation holds no data of its own.
        const bool isPossible = shapes.size() == 1 && KPluginManager::isThere(AddOn) && (shapes.first()->media()->data() || QFileInfo::exists(linkedFile()));
        setVisible(isPossible);
        setEnabled(isPossible);
    }
    void onTriggered() override
    {
        constexpr int LongestSource = 64;
        // file() takes the first selected medium without asking whether there is one, so the
        // selection is checked again here and not left to the last update().
        if (media::selected().size() != 1)
            return;
        KPluginManager::getInstance()->run(AddOn, { { "file", file() }, { "source", property("_APP_SRC_").toString().left(LongestSource) } });
    }

private:
    static inline const QString AddOn = QStringLiteral("zaudio2word");
    // Needs a selected medium; the link stored in it is resolved against the active presentation.
    static QString linkedFile()
    {
        return links::fileOf(KVApplication::getInstance()->activePresentation(), media::selected().first()->media()->text(MediaLink));
    }
    /// Media of the presentation are copied out; the copy lasts as long as the program.
    static QString file()
    {
        IKExObjAtom *medium = media::selected().first()->media();
        const zbase::ByteSourcePtr data = medium->data();
        if (!data)
            return linkedFile();
        // The application owns the copy, which is deleted along with it, so the add-on can still
        // read the file after this method has returned. The ending comes from behind the last dot
        // of the name, at most 5 characters long: "talk.final.mp3" gives "mp3".
        auto *copy = new QTemporaryFile(QDir::tempPath() + QLatin1String("/vyn-XXXXXX.") + medium->text(MediaName).section(QLatin1Char('.'), -1).left(5), qApp);
        const bool isWritten = copy->open() && copy->write(data->read()) >= 0;
        // Closing writes out what is still buffered and keeps the file on the disk. If opening or
        // writing failed, the caller gets an empty path.
        copy->close();
        return isWritten ? copy->fileName() : QString();
    }
};

// A number field for the selected media. read() is asked only while the command is enabled, and -1
// stands for no common value, which is shown as an empty field.
class NumberCommand : public KxSpinboxCommand {
public:
    using KxSpinboxCommand::KxSpinboxCommand;
    void update() override
    {
        setEnabled(media::canChange() && canRead());
        show(isEnabled() ? read() : -1);
    }

protected:
    virtual bool canRead() const { return true; }
    virtual double read() const = 0;
};

/// The last slide on which it is heard, by its number.
class KxVynAudioPlayAcrossPageCommand : public NumberCommand {
public:
    KxVynAudioPlayAcrossPageCommand(QObject *host, QObject *parent)
        : NumberCommand(host, parent)
    {
        constexpr double Most = 99999;
        setDecimals(0);
        setStep(1);
        setUpperBound(Most);
    }
    void onValueChanged(double value) override
    {
        // The inverse of read(): if the shown slide has number 3 and 7 is entered, the sound is
        // heard on 5 slides. A number before the shown slide still leaves 1, and update() then
        // disables the field, because canRead() asks for more than one slide.
        const int slides = qMax(1, int(value) - number() + 1);
        media::change(media::MoreSlidesStep, [slides](KMovieInformation &playback) { playback.slides = slides; });
    }

private:
    static int index()
    {
        const auto slide = selection::slide();
        int index = 0;
        // Masters have no place among the slides, so they count from 0 like the first one.
        if (slide && !slide->isMasterKind())
            slide->getIndex(&index);
        return index;
    }
    /// Of the shown slide.
    static int number()
    {
        // Numbering may start elsewhere than at 1: if the first slide has number 5, the third one,
        // with index 2, has number 7.
        int first = 1;
        selection::presentation()->pageSetup()->getFirstSlideNumber(&first);
        return first + index();
    }
    bool canRead() const override
    {
        const IKVynView *view = selection::view();
        // The last slide is counted from the shown one, so the field works only in the slide view,
        // and only for sounds that go on behind their first slide. The cast is needed because
        // GetKind() is not a const method.
        return view && const_cast<IKVynView *>(view)->GetKind() == SlideView && areAll(false)
            && media::areAll([](const KMovieInformation &playback) { return playback.slides > 1; });
    }
    double read() const override
    {
        const int slides = media::playback().slides;
        // Sounds that end at different distances have no common last slide, and the field stays
        // empty.
        if (!media::areAll([slides](const KMovieInformation &playback) { return playback.slides == slides; }))
            return -1;
        return number() + slides - 1; // also behind slides that come after the last one
    }
};

class KxVynMediaVolCommand : public NumberCommand {
public:
    KxVynMediaVolCommand(QObject *host, QObject *parent)
        : NumberCommand(host, parent)
    {
        setDecimals(0);
        setStep(10);
        setSuffix(QStringLiteral("%"));
        setUpperBound(Percent);
    }
    void onValueChanged(double value) override
    {
        media::change(media::VolumeStep, [value](KMovieInformation &playback) {
            playback.volume = value / Percent;
            // Going down to 0 also mutes, and a greater value lifts the muting again, so the two
            // settings cannot contradict each other after an entry here.
            playback.isMuted = value <= 0;
        });
    }

private:
    double read() const override
    {
        const KMovieInformation now = media::playback();
        // A muted medium shows 0 whatever volume is stored. Rounding catches products such as
        // 28.999999 that should read 29.
        return now.isMuted ? 0 : qRound(now.volume * Percent);
    }
};

/// One of the times of a cut. What is played stays longer than nothing.
template <float MediaCut::*Time> class TimeCommand : public NumberCommand {
public:
    TimeCommand(QObject *host, QObject *parent)
        : NumberCommand(host, parent)
    {
        setDecimals(2);
        setStep(0.25);
        setSuffix(QStringLiteral("s"));
        setUpperBound(Longest);
    }
    void update() override
    {
        // Fades have a bound that depends on the media, given in milliseconds: 7500 makes an upper
        // bound of 7.5 seconds. If there is none, and for the trim times, a whole day is allowed,
        // and onValueChanged() does the limiting.
        const std::optional<float> longest = IsFade ? media::longestFade(Time) : std::nullopt;
        const double now = longest ? double(*longest) / MsPerSecond : Longest;
        // The bound is set and announced only when it has moved, as update() runs often, and it is
        // done before the base class shows a value, so that the value meets the right bound.
        if (now != upperBound()) {
            setUpperBound(now);
            notifyChanged();
        }
        NumberCommand::update();
    }
    KFormatSpinboxPanel *createSpinboxPanel(QWidget *parent) override
    {
        KFormatSpinboxPanel *panel = NumberCommand::createSpinboxPanel(parent);
        QLineEdit *field = panel->spinBox()->lineEdit();
        const auto tellMixed = [this, field] { // an empty field stands for several
            field->setPlaceholderText(IsFade && isEnabled() ? QCoreApplication::translate("KxMediaFadeInSpinBoxCommand", "Auto") : QString());
        };
        // The field is the context of the connection, so Qt ends it when the field is destroyed
        // and the lambda does not touch a dead widget.
        connect(this, &KCommand::changed, field, tellMixed);
        // The signal comes only with the next change, so the new field is given its placeholder
        // once by hand.
        tellMixed();
        return panel;
    }
    void onValueChanged(double value) override
    {
        // Fades may be set for several media at once and go their own way; the arithmetic below is
        // only for the trim times of a single medium.
        if (IsFade)
            return media::setMediaPropFadeValue(Time, float(value * MsPerSecond));
        constexpr float Least = 100;
        MediaCut cut = media::cut();
        // The old value is taken out first, or it would be subtracted from the room that the new
        // one may fill.
        cut.*Time = 0;
        // Worked in milliseconds: of 10000, with 2000 cut from the end and a fade-in of 500, the
        // start may take 10000 - 2000 - 500 - 100 = 7400. An entry of 9 seconds is therefore cut
        // down to 7.4, and 100 remain beside the fade.
        const float rest = float(media::length()) - cut.start - cut.end - cut.fadeIn - cut.fadeOut - Least;
        // The rest may be negative for a very short medium. It is raised to 0 because qBound needs
        // an upper limit that is not below the lower one.
        cut.*Time = qBound(0.f, float(value * MsPerSecond), qMax(rest, 0.f));
        media::setCut(cut);
    }

private:
    static constexpr double Longest = 24 * 60 * 60;
    // Settled when the template is compiled, from the member it is made for; it chooses between
    // the two kinds of limits, entries and selections.
    static constexpr bool IsFade = Time == &MediaCut::fadeIn || Time == &MediaCut::fadeOut;
    bool canRead() const override { return IsFade || media::selected().size() == 1; }
    double read() const override
    {
        // The same call reads the start and the end too, in spite of its name. No value means that
        // there is no common one, and the field stays empty.
        const std::optional<float> time = media::fade(Time);
        return time ? double(*time) / MsPerSecond : -1;
    }
};

const KCommandRegistration<KxVynVideoToolMedia2WordCommand, KxMainWindow> toText(u"KxVynVideoToolMedia2WordCommand");
const KCommandRegistration<KxVynMediaStartModeCommand, KxMainWindow> start(u"KxVynMediaStartModeCommand");
// Each name is bound to one flag of the same template, so another check box needs only a further
// line like these.
const KCommandRegistration<CheckCommand<&KMovieInformation::loops>, KxMainWindow> loop(u"KxVynMediaLoopCommand");
const KCommandRegistration<CheckCommand<&KMovieInformation::isHidden>, KxMainWindow> hide(u"KxVynMediaHideCommand");
const KCommandRegistration<CheckCommand<&KMovieInformation::rewinds>, KxMainWindow> rewind(u"KxVynMediaRewindCommand");
const KCommandRegistration<KxVynVideoFullSceenCommand, KxMainWindow> fullScreen(u"KxVynVideoFullSceenCommand");
const KCommandRegistration<KxVynAudioAcrossPageRadioCommand, KxMainWindow> across(u"KxVynAudioAcrossPageRadioCommand");
const KCommandRegistration<KxVynAudioPlayAcrossPageCommand, KxMainWindow> lastSlide(u"KxVynAudioPlayAcrossPageCommand");
const KCommandRegistration<KxVynBackgroundMusicCommand, KxMainWindow> background(u"KxVynBackgroundMusicCommand");
const KCommandRegistration<KxVynBackgroundMusicCommand_PopupMenu, KxMainWindow> backgroundInMenu(u"KxVynBackgroundMusicCommand_PopupMenu");
const KCommandRegistration<KxVynMediaPlayCommand, KxMainWindow> play(u"KxVynMediaPlayCommand");
const KCommandRegistration<KxVynEditVideoCommand, KxMainWindow> trim(u"KxVynEditVideoCommand");
const KCommandRegistration<KxVynMediaVolCommand, KxMainWindow> volume(u"KxVynMediaVolCommand");
const KCommandRegistration<TimeCommand<&MediaCut::fadeIn>, KxMainWindow> fadeIn(u"KxMediaFadeInSpinBoxCommand");
const KCommandRegistration<TimeCommand<&MediaCut::fadeOut>, KxMainWindow> fadeOut(u"KxMediaFadeOutSpinBoxCommand");
const KCommandRegistration<TimeCommand<&MediaCut::start>, KxMainWindow> trimStart(u"KxVynMediaTrimStartCommand");
const KCommandRegistration<TimeCommand<&MediaCut::end>, KxMainWindow> trimEnd(u"KxVynMediaTrimEndCommand");

}
