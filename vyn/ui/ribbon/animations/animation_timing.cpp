// When the selected effects start, how long they take, and in what order they come.
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/command/spin_command.h"
#include "core/app/window/main_window.h"
#include "core/base/file_units.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/ui/ribbon/duration_edit.h"
#include "vyn/ui/usage/animation_usage.h"

#include <QCoreApplication>
#include <QLocale>

namespace {


/// The same effects stay selected, though the slide has others now.
void changeAll(const std::function<void(KEzuEffect &)> &change)
{
    // The ids are taken before the change and chosen again only if it succeeded.
    const auto ids = animations::selected();
    if (SUCCEEDED(animations::changeSelected([&](KEzuOperation &, KEzuEffect &effect) { change(effect); })))
        animations::choose(ids);
}

// Base of the two time fields: the spin box works in seconds, the effects in milliseconds, and
// this class converts between them. A subclass says which time is read and written, which usage
// event is posted, and may narrow when the field can be edited.
class EffectTimeCommand : public SecondsCommand {
public:
    EffectTimeCommand(QObject *host, QObject *parent)
        : SecondsCommand(host, parent)
    {
        setUpperBound(59);
    }
    KFormatSpinboxPanel *createSpinboxPanel(QWidget *parent) override { return new KDurationPanel(this, parent); }

protected:
    void onValueChanged(double value) final
    {
        // Posted before the change, so it counts the attempt even if the change fails.
        postAnimationUsageEvent(usage());
        // A value of 1.5 in the field reaches write() as 1500.
        changeAll([this, value](KEzuEffect &effect) { write(&effect, value * MsPerSecond); });
    }
    // The fallback handed to common() becomes -1 after the division, which lies below every real
    // time and so stands for an empty field. The duration's read() returns the same -MsPerSecond
    // for an effect that lasts on.
    double read() const final { return animations::common(-MsPerSecond, [this](const KEzuEffect &effect) { return read(effect); }) / MsPerSecond; }
    bool canChange() const final { return animations::canChange() && !animations::selected().empty() && isChangeable(); }
    virtual double read(const KEzuEffect &effect) const = 0;
    virtual void write(KEzuEffect *effect, double milliseconds) const = 0;
    virtual int usage() const = 0;
    // Asked last, after it is known that something is selected and the slide can be changed.
    virtual bool isChangeable() const { return true; }
};

class KxVynAnimationDurationEditCommand : public EffectTimeCommand {
public:
    KxVynAnimationDurationEditCommand(QObject *host, QObject *parent)
        : EffectTimeCommand(host, parent)
    {
        // Ten milliseconds at least, so a duration of zero can't be entered here.
        setLowerBound(0.01);
    }

private:
    /// Empty for what lasts on.
    double read(const KEzuEffect &effect) const override { return effect.lastsOn() ? -MsPerSecond : effect.duration(); }
    void write(KEzuEffect *effect, double milliseconds) const override { effect->setDuration(milliseconds); }
    int usage() const override { return RibbonDuration; }
    /// What comes at once takes no time, and media have their own.
    bool isChangeable() const override
    {
        const auto slide = animations::slide();
        const auto timing = timingOf(slide.get());
        const std::vector<int> ids = animations::selected();
        // One such effect is enough to lock the field for the whole selection, since a new
        // duration would be written to all of them.
        return std::none_of(ids.begin(), ids.end(), [&](int id) {
            // An id that the timing doesn't know gives null and doesn't lock the field; the same
            // goes for an effect without a preset, unless it is media.
            const KEzuEffect *effect = timing->find(id);
            const EffectCatalogueEntry *preset = effect ? presetOf(*effect) : nullptr;
            constexpr int Appear = 1, Random = 24;
            // The number is compared only for kinds up to Exit, so an effect of a later kind that
            // has number 1 or 24 stays editable.
            const bool isAtOnce = preset && preset->kind <= KEzuEffect::Exit && (preset->number == Appear || preset->number == Random);
            return isAtOnce || (effect && effect->kind() == KEzuEffect::Media);
        });
    }
};

// Adds no condition and no lower bound of its own; it takes the upper bound of 59 seconds from the
// base.
class KxVynAnimationDelayTimeEditCommand : public EffectTimeCommand {
    using EffectTimeCommand::EffectTimeCommand;
    double read(const KEzuEffect &effect) const override { return effect.delay(); }
    void write(KEzuEffect *effect, double milliseconds) const override { effect->setDelay(milliseconds); }
    int usage() const override { return RibbonDelay; }
};

class KxVynAnimationStartPlayCommand : public KComboBoxCommand {
public:
    KxVynAnimationStartPlayCommand(QObject *host, QObject *parent)
        : KComboBoxCommand(host, parent)
    {
        QStringList names;
        // The order is that of KEzuEffect::Start, whose values are used here from 1 on: an index
        // is always the start value less one. A new entry has to keep both in step.
        for (const char *name : { "On Click", "With Previous", "After Previous" })
            names.append(QCoreApplication::translate("EffectCatalogueEntry", name));
        setItems(names.join(QLatin1Char(';')));
    }
    void update() override
    {
        setEnabled(animations::canChange() && !animations::selected().empty());
        const int start = animations::commonStart();
        // A common start of 2 selects index 1, "With Previous". Setting the index only when it
        // differs avoids needless updates of the box.
        if (isNeedUpdate() && start - 1 != selectedIndex())
            setSelectedIndex(start - 1);
    }
    void comboBoxTriggered(const QString &text) override
    {
        const int index = itemList().indexOf(text);
        // Text that is not one of the items is ignored.
        if (index < 0)
            return;
        animations::logUse("startplay", index);
        // The reverse of update(): index 2, "After Previous", becomes start value 3.
        changeAll([index](KEzuEffect &effect) { effect.setStart(KEzuEffect::Start(index + 1)); });
    }
};

/// How often: a number, or until something else happens.
class KxVynAnimationRepeatCommand : public KComboBoxCommand {
public:
    KxVynAnimationRepeatCommand(QObject *host, QObject *parent)
        : KComboBoxCommand(host, parent)
    {
        QStringList names;
        // Each name belongs to the entry of Counts at the same position, so "(None)" means a count
        // of 1. Both lists must be changed together.
        for (const char *name : { "(None)", "2", "3", "4", "5", "10", "Until Next Click", "Until End of Slide" })
            names.append(QCoreApplication::translate("KxVynAnimationOptionsDlg", name));
        setItems(names.join(QLatin1Char(';')));
        setEditable(true);
        setProperty("takesLeftText", true); // as the fields for times beside it
    }
    void update() override
    {
        setEnabled(animations::canChange() && !animations::selected().empty());
        const double count = animations::common(Mixed, [](const KEzuEffect &effect) { return effect.repeatCount(); });
        const auto known = std::find(std::begin(Counts), std::end(Counts), count);
        // Three cases: a count of 1 is listed and shows "(None)", 7 is not and shows as "7", and
        // Mixed leaves the field empty.
        const QString text = known != std::end(Counts) ? itemList().value(int(known - Counts)) : count == Mixed ? QString() : QString::number(count);
        if (isNeedUpdate() && text != selectedText())
            setSelectedText(text);
    }
    void comboBoxTriggered(const QString &text) override
    {
        constexpr int Most = 9999;
        const QStringList names = itemList();
        // Typed text may name an item in any case, so "until next click" works as well as picking
        // it.
        const auto known = std::find_if(names.begin(), names.end(), [&text](const QString &name) { return !name.compare(text, Qt::CaseInsensitive); });
        const int index = known == names.end() ? -1 : int(known - names.begin());
        // Other text is read as a number in the user's locale and rounded to a whole one. Text
        // that is no number gives 0, which the range check below turns away.
        const double count = index >= 0 ? Counts[index] : qRound(QLocale().toDouble(text));
        // Listed entries skip the range check, because the two "Until" values are special
        // constants and not real counts.
        if (index >= 0 || (count >= 1 && count <= Most))
            changeAll([count](KEzuEffect &effect) { effect.setRepeatCount(count); });
    }

private:
    // Mixed must differ from every count that can be set; 0 does, as typed counts start at 1.
    static constexpr double Mixed = 0, Counts[] = { 1, 2, 3, 4, 5, 10, KEzuEffect::UntilNextClick, KEzuEffect::UntilSlideEnds };
};

// By is the step in the order: -1 moves the selected effects earlier, 1 later. The same value goes
// to canMove() and move(), so the button is enabled only for the move it would make.
template <int By> class MoveCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(animations::canMove(By)); }
    void onTriggered() override { animations::move(By); }
};

const KCommandRegistration<KxVynAnimationDurationEditCommand, KxMainWindow> duration(u"KxVynAnimationDurationEditCommand");
const KCommandRegistration<KxVynAnimationDelayTimeEditCommand, KxMainWindow> delay(u"KxVynAnimationDelayTimeEditCommand");
const KCommandRegistration<KxVynAnimationStartPlayCommand, KxMainWindow> start(u"KxVynAnimationStartPlayCommand");
const KCommandRegistration<KxVynAnimationRepeatCommand, KxMainWindow> repeat(u"KxVynAnimationRepeatCommand");
const KCommandRegistration<MoveCommand<-1>, KxMainWindow> earlier(u"KxVynAnimationEarlierCommand");
const KCommandRegistration<MoveCommand<1>, KxMainWindow> later(u"KxVynAnimationLaterCommand");

}
