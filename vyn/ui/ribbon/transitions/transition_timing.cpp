// How long the transitions of the selected slides take, and when the next slide follows.
#include "core/app/command/command_factory.h"
#include "core/app/command/spin_command.h"
#include "core/app/window/main_window.h"
#include "core/base/file_units.h"
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/ui/ribbon/duration_edit.h"
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include <QCheckBox>
#include <QLabel>
#include <QLayout>

namespace {

// In milliseconds like the real times, because read() divides the result for the field by the same
// factor: it becomes -1 second, which no real duration can be.
constexpr int Mixed = -1000; ///< leaves the field empty

// What both time fields share. The read() without arguments fetches the selected transitions and
// passes them on, so a subclass says which time it takes from them and what a change does.
class TransitionTimeCommand : public SecondsCommand {
    using SecondsCommand::SecondsCommand;

protected:
    bool canChange() const final { return transitions::isTransitionEditable(); }
    double read() const final { return read(transitions::selected()); }
    virtual double read(const std::vector<KEzuSlideTransition> &selected) const = 0;
};

class KxVynDurationEditCommand : public TransitionTimeCommand {
public:
    KxVynDurationEditCommand(QObject *host, QObject *parent)
        : TransitionTimeCommand(host, parent)
    {
        // Both bounds are in seconds, so the shortest duration is 10 milliseconds.
        setLowerBound(0.01);
        setUpperBound(59);
    }
    KFormatSpinboxPanel *createSpinboxPanel(QWidget *parent) override { return new KDurationPanel(this, parent); }

protected:
    void onValueChanged(double value) override
    {
        // The field has seconds, the transitions whole milliseconds: 1.25 becomes 1250.
        transitions::change([value](KEzuSlideTransition &own) { setDuration(&own, qRound(value * MsPerSecond)); });
    }
    double read(const std::vector<KEzuSlideTransition> &selected) const override
    {
        return transitions::common(selected, Mixed, [](const KEzuSlideTransition &own) { return own.length(); }) / MsPerSecond;
    }
};

/// Whether the next slide follows by itself, and after which time.
class KxVynSecondEditCommand : public TransitionTimeCommand {
public:
    KxVynSecondEditCommand(QObject *host, QObject *parent)
        : TransitionTimeCommand(host, parent)
    {
        constexpr int LongestMinutes = 60;
        // The bound is in seconds, too: 60 * 60 = 3600.
        setUpperBound(LongestMinutes * 60);
        setStep(1);
    }
    KFormatSpinboxPanel *createSpinboxPanel(QWidget *parent) override { return new KSecondsPanel(this, parent); }
    QWidget *createPocketWidget(QWidget *parent) override
    {
        // The usual panel is made first, and then its label gives way to a check box with the same
        // text. The panel must contain a label, as its text is read without a test.
        QWidget *panel = createSpinboxPanel(parent);
        auto *label = panel->findChild<QLabel *>();
        auto *check = new QCheckBox(label->text(), panel);
        // replaceWidget() returns the layout item of the old widget, which now belongs to the
        // caller and is deleted. The label itself remains a child of the panel and is hidden, or
        // it would still be seen.
        delete panel->layout()->replaceWidget(label, check);
        label->hide();
        const auto refresh = [this, check] {
            // Setting the check box would otherwise emit toggled(), and merely selecting another
            // slide would change the slides and play a preview.
            const QSignalBlocker quiet(check);
            check->setChecked(m_follows);
        };
        connect(this, &KCommand::changed, check, refresh);
        connect(check, &QCheckBox::toggled, this, [this](bool on) { setFollows(on); });
        // Shows the present state at once; later ones come with changed().
        refresh();
        return panel;
    }
    void update() override
    {
        // A time of 0 still means that the next slide follows, a negative one that it doesn't.
        // Slides that differ count as not following.
        const bool follows
            = transitions::common(transitions::selected(), false, [](const KEzuSlideTransition &own) { return own.advanceTime >= 0; });
        // The new state is stored before the base class updates, so a check box refreshed by that
        // call reads the right one.
        const bool changed = std::exchange(m_follows, follows) != follows;
        TransitionTimeCommand::update();
        // The check box may change while the number stays the same, so its change is announced
        // separately.
        if (changed)
            notifyChanged();
    }

protected:
    void onValueChanged(double value) override
    {
        // Entering a time also switches the automatic advance on, so the check box needn't be
        // ticked first. A value of 2.5 is stored as 2500.
        transitions::change([value](KEzuSlideTransition &own) {
            own.setAdvancesByItself(true);
            own.setTimeToAdvance(qRound(value * MsPerSecond));
        });
    }
    double read(const std::vector<KEzuSlideTransition> &selected) const override
    {
        return transitions::common(selected, Mixed, [](const KEzuSlideTransition &own) { return own.timeToAdvance(); }) / MsPerSecond;
    }

private:
    // Called when the user ticks the box; refreshing it from the selection doesn't get here,
    // because its signals are blocked then.
    void setFollows(bool on)
    {
        transitions::change([on](KEzuSlideTransition &own) { own.setAdvancesByItself(on); });
        playChangedTransition();
    }
    bool m_follows = false;
};

class KxVynOnClickCheckBoxCommand : public KCheckBoxCommand {
public:
    using KCheckBoxCommand::KCheckBoxCommand;
    void update() override
    {
        setEnabled(transitions::isTransitionEditable());
        // Slides that differ are shown as unchecked, not as partly checked.
        setCheckState(isOn() ? Qt::Checked : Qt::Unchecked);
    }
    void onTriggered() override
    {
        // The opposite of what is shown goes to all selected slides. With one on and one off the
        // box is unchecked, so the first click turns both on and the next one both off.
        const bool on = !isOn();
        transitions::change([on](KEzuSlideTransition &own) { own.advanceOnClick = on; });
    }

private:
    static bool isOn()
    {
        return transitions::common(transitions::selected(), false, [](const KEzuSlideTransition &own) { return own.advanceOnClick; });
    }
};

/// With one design "Apply to All" does the same.
class KxVynTransitionToMasterCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        IPresentation *presentation = selection::presentation();
        // The command disappears when it has no purpose, without a second design or without
        // selected slides. It is merely disabled when transitions can't be edited.
        setVisible(presentation && presentation->designs()->masterItem(1) && !selection::slides().empty());
        setEnabled(transitions::isTransitionEditable());
    }
    void onTriggered() override { transitions::applyToMaster(); }
};

const KCommandRegistration<KxVynDurationEditCommand, KxMainWindow> duration(u"KxVynDurationEditCommand");
const KCommandRegistration<KxVynSecondEditCommand, KxMainWindow> after(u"KxVynSecondEditCommand");
const KCommandRegistration<KxVynOnClickCheckBoxCommand, KxMainWindow> onClick(u"KxVynOnClickCheckBoxCommand");
const KCommandRegistration<KxVynTransitionToMasterCommand, KxMainWindow> toMaster(u"KxVynTransitionToMasterCommand");
}
