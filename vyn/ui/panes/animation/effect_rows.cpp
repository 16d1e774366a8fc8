/*
 * Turns the effects of a slide's timing into plain rows that a list can show, with names for
 * effects and targets and times in seconds. effectRows() walks the sequences, pairs each effect
 * with its computed time, lets loadItemEffectInfo() fill the row, and then numbers the runs that
 * fold into one line. inheritedRows() does a shorter version for effects of the layout and master.
 * The other functions answer what can be set of an effect's time and put times into words;
 * secondsOf() and setSeconds() are a pair and share the same special values.
 */
#include "vyn/ui/panes/animation/effect_rows.h"

#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/target_names.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QLocale>

#include <cmath>

static QString tr(const char *text)
{
    return QCoreApplication::translate("KxVynCustomAnimationTp", text);
}

// Adding 1 is needed because qFuzzyCompare doesn't work near 0. The length is compared exactly,
// since two infinite lengths are equal by == but not by qFuzzyCompare. The effect's name is left
// out, as it follows from the preset.
bool operator==(const ItemEffectInfo &a, const ItemEffectInfo &b)
{
    return a.id == b.id && a.click == b.click && a.start == b.start && a.kind == b.kind && a.preset == b.preset && a.target == b.target
        && a.object == b.object && a.run == b.run && qFuzzyCompare(1 + a.begin, 1 + b.begin) && a.length == b.length && a.passes == b.passes
        && a.duration == b.duration && a.turnsBack == b.turnsBack && a.pieces == b.pieces && a.wait == b.wait && a.areWords == b.areWords
        && a.earliest == b.earliest && a.text == b.text;
}

QString effectCatalogueName(const EffectCatalogueEntry *preset)
{
    return preset ? preset->name : tr("Custom");
}

QString startKindHint(KEzuEffect::Start start)
{
    return start == KEzuEffect::OnClick ? tr("On Click") : start == KEzuEffect::WithPrevious ? tr("With Previous") : tr("After Previous");
}


double secondsOf(const KEzuEffect &effect)
{
    return !effect.lastsOn() ? effect.duration() / MsPerSecond : effect.endsWithNextClick() ? LastsUntilClick : LastsOn;
}

// The special values are compared exactly, so callers must pass the constants themselves, as
// secondsOf() returns them.
void setSeconds(KEzuEffect *effect, double seconds)
{
    if (seconds == LastsOn || seconds == LastsUntilClick)
        effect->setLastsOn(seconds == LastsUntilClick);
    else
        effect->setDuration(seconds * MsPerSecond);
}

// An effect that can last on is settled first, so a very short one of that sort still has a
// duration to choose. The limit of 2 is in milliseconds, the unit of duration(), and is only asked
// of effects that don't last on.
Pace effectTimingKind(const KEzuEffect &effect)
{
    constexpr double Shortest = 2;
    const EffectCatalogueEntry *preset = presetOf(effect);
    if (canLastOn(effect))
        return Pace::Duration;
    const bool hasNone = effect.kind() >= KEzuEffect::Verb || (preset && preset->isRandom) || (!effect.lastsOn() && effect.duration() < Shortest);
    return hasNone ? Pace::None : Pace::Speed;
}

bool effectHasAutoReverse(const KEzuEffect &effect)
{
    constexpr int FillColor = 54, FontColor = 56, Size = 59, LineColor = 60, Spin = 61;
    const EffectCatalogueEntry *preset = presetOf(effect);
    // The numbers below are meant for emphasis effects; 0 stands for all other kinds, so that an
    // equal number of another kind doesn't match.
    const int number = preset && preset->kind == KEzuEffect::Emphasis ? preset->number : 0;
    return effect.kind() == KEzuEffect::MotionPath || number == FillColor || number == FontColor || number == Size || number == LineColor || number == Spin;
}

bool effectHasSmoothStartEnd(const KEzuEffect &effect)
{
    constexpr int Fly = 2;
    const EffectCatalogueEntry *preset = presetOf(effect);
    return effectHasAutoReverse(effect) || (preset && preset->number == Fly);
}

QString textOfSeconds(double seconds)
{
    constexpr int Second = 100, Minute = 60 * Second, Hour = 60 * Minute;
    constexpr double Longest = 1e6;
    // Whole hundredths are split up rather than seconds, so rounding carries over: 59.999 becomes
    // 6000 and reads "01:00.0", not "60.0". The bound keeps the product within an int, also for an
    // endless time.
    const int hundredths = qRound(qBound(0.0, seconds, Longest) * Second);
    const QLocale locale;
    QString text = locale.toString(hundredths % Minute / double(Second), 'f', 2);
    // Only one zero goes, so one decimal stays: 1.50 becomes 1.5 and 2.00 becomes 2.0.
    if (text.endsWith(locale.zeroDigit()))
        text.chop(1);
    // Seconds below 10 get a zero in front once minutes precede them: 65 seconds are 5.0, then
    // "01:05.0".
    if (hundredths >= Minute)
        text.prepend(QStringLiteral("%1:%2").arg(hundredths % Hour / Minute, 2, 10, QLatin1Char('0')).arg(hundredths % Minute < 10 * Second ? QStringLiteral("0") : QString()));
    if (hundredths >= Hour)
        text.prepend(QString::number(hundredths / Hour) + QLatin1Char(':'));
    return tr("%1 sec").arg(text);
}

static ItemEffectInfo loadItemEffectInfo(const KEzuEffect &effect, const EffectTime &time, ISlideBase *slide)
{
    ItemEffectInfo row;
    row.id = time.id;
    row.click = time.click;
    row.start = effect.start();
    row.kind = effect.kind();
    row.preset = presetOf(effect);
    row.effect = effectCatalogueName(row.preset);
    // The shape may be gone while its effect remains; the row is still made, with a text in place
    // of both names.
    const drawing::AbstractShape *shape = shapeOf(slide, effect);
    row.target = shape ? getEffectTargetDisplayName(shape, effect.target()) : tr("(deleted object)");
    row.object = shape ? getEffectTargetDisplayName(shape, { effect.target().shape }) : row.target;
    row.text = { effect.target().shape, effect.group() };
    row.isWhole = effect.target().firstParagraph < 0;
    row.earliest = time.earliest / MsPerSecond;
    row.begin = time.begin / MsPerSecond;
    row.length = time.length / MsPerSecond;
    row.turnsBack = effect.turnsBack();
    // There and back count as one pass, so a duration of 1 second that turns back is 2 here.
    // commitTimeBarDrag() halves it again.
    row.duration = effect.duration() / MsPerSecond * (row.turnsBack ? 2 : 1);
    row.passes = effect.repeatCount();
    if (effect.lastsOn())
        row.passes = effect.endsWithNextClick() ? KEzuEffect::UntilNextClick : KEzuEffect::UntilSlideEnds;
    const TextDelay delay = textDelay(effect);
    // The delay is either a time or a share of the duration: 0.1 of 500 milliseconds gives 0.05
    // seconds.
    row.wait = delay.value * (delay.isTime ? 1 : effect.duration()) / MsPerSecond;
    row.areWords = effect.textUnit() == KEzuEffect::ByWord;
    // The number of pieces is worked back from the length: 3 seconds in one pass, with a duration
    // of 1 and a wait of 0.5, are 1 + 2 / 0.5 = 5 pieces. An endless length is kept out, as it
    // can't be rounded to an int.
    if (row.wait > 0 && std::isfinite(row.length))
        row.pieces = 1 + qMax(0, qRound((row.length / qMax(1.0, row.passes) - row.duration) / row.wait));
    // Nobody chooses how long these take, so their bars can only be moved.
    if (effectTimingKind(effect) == Pace::None && row.pieces == 1)
        row.length = row.duration = 0;
    return row;
}

std::vector<AnimationGroup> effectRows(ISlideBase *slide, const KEzuOperation &timing)
{
    std::vector<AnimationGroup> groups;
    int run = 0;
    for (const KEzuSequence &sequence : timing.sequences) {
        // Only triggered sequences are dropped when empty; the slide's own one stays as a group
        // without rows.
        if (sequence.trigger && sequence.effects.empty())
            continue;
        AnimationGroup group;
        if (sequence.trigger) {
            VynShapeTree *shapes = slide->getShapeTree();
            const drawing::AbstractShape *shape = shapes ? shapes->find(sequence.trigger) : nullptr;
            group.title = tr("Triggers: %1").arg(getEffectTargetDisplayName(shape, { sequence.trigger }));
        }
        const std::vector<EffectTime> times = effectTimes(sequence, slide);
        // Times and effects are matched by index, so effectTimes() has to give them in the order
        // of the sequence.
        for (size_t i = 0; i < times.size(); ++i)
            group.rows.push_back(loadItemEffectInfo(sequence.effects[i], times[i], slide));
        group.folds = foldableRuns(sequence.effects);
        // The outer run must come before the ones inside it. With folds 0 to 5 and 1 to 2, the
        // first marks all six rows, and the second finds row 1 marked and is skipped. The counter
        // isn't reset between groups, so a number is not used twice in the result.
        for (const auto &own : group.folds) {
            if (group.rows[size_t(own.first)].run)
                continue; // inside of another one
            ++run;
            for (int i = own.first; i <= own.second; ++i)
                group.rows[size_t(i)].run = run;
        }
        groups.push_back(std::move(group));
    }
    return groups;
}

/// "Master: Title", "Layout: Footer"
static QString masterPlaceholderLabel(const InheritedEffect &effect)
{
    // The order must match the values of effect.part, which is used as the index without a check.
    static const NamedText parts[] = { "Title", "Body", "date", "Footer", "Slider Number" };
    const NamedText form = effect.isOfMaster ? NamedText("Master: %1") : NamedText("Layout: %1");
    return form.text().arg(parts[effect.part].text());
}

// Only neighbours are merged, and the start isn't compared, so a merged row keeps the start of its
// first effect.
std::vector<InheritedEffectRecord> inheritedRows(ISlideBase *slide)
{
    std::vector<InheritedEffectRecord> rows;
    for (const InheritedEffect &effect : listInheritedEffects(slide)) {
        const InheritedEffectRecord row { effect.isOfMaster, effect.effect.kind(), effect.effect.start(), presetOf(effect.effect), masterPlaceholderLabel(effect) };
        // The paragraphs of a text usually do the same one after the other.
        if (rows.empty() || rows.back().place != row.place || rows.back().kind != row.kind || rows.back().preset != row.preset)
            rows.push_back(row);
    }
    return rows;
}
