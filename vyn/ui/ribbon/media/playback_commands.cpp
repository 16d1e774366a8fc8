// When videos and sounds start, how loud they are and which part of them plays.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/spin_command.h"
#include "core/app/window/main_window.h"
#include "vyn/commands/media/playback.h"

#include <QCoreApplication>

namespace {

constexpr double Second = 1000, Percent = 100;

class KxVynMediaStartModeCommand : public KComboBoxCommand {
public:
    KxVynMediaStartModeCommand(QObject *host, QObject *parent)
        : KComboBoxCommand(host, parent)
    {
        QStringList names;
        for (const char *name : { "Automatically", "On Click" })
            names.append(QCoreApplication::translate("KxVynMediaStartModeCommand", name));
        setItems(names.join(QLatin1Char(';')));
    }
    void update() override
    {
        setEnabled(media::canChange());
        const int mode = media::playback().startsByItself ? 0 : 1;
        if (isNeedUpdate() && mode != selectedIndex())
            setSelectedIndex(mode);
    }
    void comboBoxTriggered(const QString &text) override
    {
        const int index = itemList().indexOf(text);
        if (index >= 0 && media::playback().startsByItself != (index == 0))
            media::change([index](MediaPlayback &playback) { playback.startsByItself = index == 0; });
    }
};

template <bool MediaPlayback::*Value> class CheckCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        setEnabled(media::canChange());
        setCheckState(media::playback().*Value ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        const bool on = !(media::playback().*Value);
        media::change([on](MediaPlayback &playback) { playback.*Value = on; });
    }
};

class KxVynAudioPlayAcrossPageCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        setEnabled(media::canChange());
        setCheckState(media::playback().slides > 1 ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        const int slides = media::playback().slides > 1 ? 1 : AllSlides;
        media::change([slides](MediaPlayback &playback) { playback.slides = slides; });
    }
};

class NumberCommand : public KxSpinboxCommand {
public:
    using KxSpinboxCommand::KxSpinboxCommand;
    double getValue() const override { return m_number; }
    void update() override
    {
        setEnabled(media::canChange() && canRead());
        const double now = isEnabled() ? read() : -1;
        if (std::exchange(m_number, now) != now)
            notifyChanged();
    }

protected:
    virtual bool canRead() const { return true; }
    virtual double read() const = 0;

private:
    double m_number = -1;
};

class KxVynMediaVolumeCommand : public NumberCommand {
public:
    KxVynMediaVolumeCommand(QObject *host, QObject *parent)
        : NumberCommand(host, parent)
    {
        setDecimals(0);
        setStep(10);
        setSuffix(QStringLiteral("%"));
        setUpperBound(Percent);
    }
    void onValueChanged(double value) override
    {
        media::change([value](MediaPlayback &playback) { playback.volume = value / Percent; });
    }

private:
    double read() const override { return qRound(media::playback().volume * Percent); }
};

/// One of the times of a cut. What is played stays longer than nothing.
template <float MediaCut::*Time> class TimeCommand : public NumberCommand {
public:
    TimeCommand(QObject *host, QObject *parent)
        : NumberCommand(host, parent)
    {
        constexpr double Longest = 24 * 60 * 60;
        setDecimals(2);
        setStep(0.25);
        setSuffix(QStringLiteral("s"));
        setUpperBound(Longest);
    }
    void onValueChanged(double value) override
    {
        constexpr float Least = 100;
        MediaCut cut = media::cut();
        cut.*Time = 0;
        const float rest = float(media::length()) - cut.start - cut.end - cut.fadeIn - cut.fadeOut - Least;
        cut.*Time = qBound(0.f, float(value * Second), qMax(rest, 0.f));
        media::setCut(cut);
    }

private:
    bool canRead() const override { return media::selected().size() == 1; }
    double read() const override { return double(media::cut().*Time) / Second; }
};

const KCommandRegistration<KxVynMediaStartModeCommand, KxMainWindow> start(u"KxVynMediaStartModeCommand");
const KCommandRegistration<CheckCommand<&MediaPlayback::loops>, KxMainWindow> loop(u"KxVynMediaLoopCommand");
const KCommandRegistration<CheckCommand<&MediaPlayback::isHidden>, KxMainWindow> hide(u"KxVynMediaHideCommand");
const KCommandRegistration<CheckCommand<&MediaPlayback::rewinds>, KxMainWindow> rewind(u"KxVynMediaRewindCommand");
const KCommandRegistration<KxVynAudioPlayAcrossPageCommand, KxMainWindow> across(u"KxVynAudioPlayAcrossPageCommand");
const KCommandRegistration<KxVynMediaVolumeCommand, KxMainWindow> volume(u"KxVynMediaVolumeCommand");
const KCommandRegistration<TimeCommand<&MediaCut::fadeIn>, KxMainWindow> fadeIn(u"KxMediaFadeInSpinBoxCommand");
const KCommandRegistration<TimeCommand<&MediaCut::fadeOut>, KxMainWindow> fadeOut(u"KxMediaFadeOutSpinBoxCommand");
const KCommandRegistration<TimeCommand<&MediaCut::start>, KxMainWindow> trimStart(u"KxVynMediaTrimStartCommand");
const KCommandRegistration<TimeCommand<&MediaCut::end>, KxMainWindow> trimEnd(u"KxVynMediaTrimEndCommand");

}
