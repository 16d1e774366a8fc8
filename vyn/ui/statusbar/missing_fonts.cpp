// Tells on the status bar, and beside a selected shape, that texts look different on this machine.
#include "vyn/ui/statusbar/missing_fonts.h"

#include "core/app/command/command_factory.h"
#include "core/app/application/application.h"
#include "core/app/gallery/online_fonts.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/application.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentation_fonts.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/used_fonts.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"
#include "vyn/ui/statusbar/arrow_widget.h"
#include "vyn/ui/statusbar/shown_window.h"

#include <QApplication>
#include <QDate>
#include <QLayout>

namespace {

/// Those that the service for fonts has.
QStringList offeredAmong(const QStringList &missing)
{
    QStringList offered;
    // With nothing missing, the list of the service isn't requested at all; update() relies on
    // that, since it calls this even when all fonts are there. The result keeps the order of the
    // service, not that of the missing fonts.
    for (const QString &family : missing.isEmpty() ? QStringList() : KxOnlineFontController::instance()->families()) {
        if (missing.contains(family))
            offered.append(family);
    }
    return offered;
}

/// Fetches them, else lets people choose others.
void showMissingFontHelp()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const QStringList offered = presentation ? offeredAmong(presentation->missingFonts()) : QStringList();
    // The dialog opens only if the service has none of the missing fonts, or if no presentation is
    // open. With A and B missing and only A offered, A is fetched and no dialog comes up for B.
    if (offered.isEmpty())
        runDialog(KxFontSubstitutionDlg::Id, nullptr);
    for (const QString &family : offered) {
        // The answer may come after people have switched or closed the presentation. So the
        // callback keeps no pointer to it, but refreshes whichever one is active by then, and does
        // nothing if no font was found or none is open.
        KxOnlineFontController::instance()->fetch(family, [](const QString &found) {
            if (KVPresentation *shown = found.isEmpty() ? nullptr : KVApplication::getInstance()->activePresentation())
                refreshTexts(shown);
        });
    }
}

/// Who was told about the fonts of a file needn't hear it again for a month. Keeps the latest files.
class FontMissReminderStore {
public:
    // The group holds the entries under the keys "0" to "99", and "HeadIndex", which tells where
    // the next new file goes.
    FontMissReminderStore() { m_settings.beginGroup(QStringLiteral("Font Miss")); }
    bool isDue(const QString &path) const
    {
        constexpr int Days = 30;
        const int place = placeOf(path);
        const QDate told = place < 0 ? QDate() : QDate::fromString(entry(place).section(QLatin1Char(' '), 0, 0), DateFormat);
        // A file without an entry, or with a date that can't be read, is due at once. Otherwise it
        // becomes due again on the 30th day after the one on which people were told.
        return !told.isValid() || told.addDays(Days) <= QDate::currentDate();
    }
    void record(const QString &path)
    {
        // A known file is rewritten in its own place, so no path is stored twice. A new one takes
        // the place at HeadIndex, which then moves on by one. After place 99 the stored index is
        // 100, and 100 % 100 = 0 makes the next new file replace the entry at place 0.
        int place = placeOf(path);
        if (place < 0) {
            place = m_settings.value(QStringLiteral("HeadIndex")).toInt() % Most;
            m_settings.setValue(QStringLiteral("HeadIndex"), place + 1);
        }
        m_settings.setValue(QString::number(place), QDate::currentDate().toString(DateFormat) + QLatin1Char(' ') + path);
    }

private:
    static constexpr int Most = 100;
    // Must stay free of spaces: the first space of an entry ends the date, and what follows is the
    // path, which may have spaces itself.
    const QString DateFormat = QStringLiteral("yyyy.MM.dd");
    QString entry(int place) const { return m_settings.value(QString::number(place)).toString(); }
    int placeOf(const QString &path) const
    {
        // Searches from 99 down and ends at -1 if no entry has this path. Each step reads the
        // settings, which is why remind() avoids asking at every update.
        int place = Most - 1;
        while (place >= 0 && entry(place).section(QLatin1Char(' '), 1) != path)
            --place;
        return place;
    }
    KxSettings m_settings;
};

bool wantsReminders()
{
    zbase::tv_bstr wanted;
    _zav_RegQueryValue(RootVyn, u"Application Settings", u"FontMissRemind", wanted.put());
    // Reminders are on unless the setting holds something other than "1"; without a value they are
    // on too.
    return wanted.toQString().isEmpty() || wanted.toQString() == QLatin1String("1");
}

class KVynStatusFontMissingLabelCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KStatusButton(parent);
        button->setButtonStyle(KToolButton::ShowIcon | KToolButton::ShowText);
        button->setDefaultCommand(this);
        // The button belongs to its parent widget and can go before the command does; the QPointer
        // then turns null, which remind() checks. If several buttons are made, the bubble points
        // at the last.
        m_button = button;
        return button;
    }
    void update() override
    {
        IKWindow *window = shownWindow(this);
        const auto presentation = zbase::queryInterface<IKPresentationInfo>(window ? window->GetPresentation() : nullptr);
        const auto automation = zbase::queryInterface<vynoldapi::DocumentWindow>(window);
        // Stays Normal if the window can't tell its view, so that the fonts are still reported
        // then.
        int32_t view = ViewType::Normal;
        if (automation)
            automation->get_ViewType(&view);
        const bool isEditing = view != ViewType::PrintPreview && view != ViewType::Reading;
        const QStringList missing = presentation && isEditing ? presentation->missingFonts() : QStringList();
        setVisible(!missing.isEmpty());
        // A font can only be missing here if the window gave a presentation, so window isn't null.
        if (!missing.isEmpty())
            remind(window->GetPresentation());
        // Uses the same test as showMissingFontHelp(), so the text announces what the click will
        // do: fetch if at least one font is offered, else choose others.
        const QString help = offeredAmong(missing).isEmpty() ? tr("Not on this computer: %1. Click to choose others for them.")
                                                             : tr("Not on this computer: %1. Click to fetch what your service for fonts has.");
        setDetail(help.arg(missing.join(QStringLiteral(", "))));
    }
    void onTriggered() override { showMissingFontHelp(); }

private:
    void remind(IKDocument *shown)
    {
        const auto *presentation = dynamic_cast<KVPresentation *>(shown);
        // Runs at every update with missing fonts, but goes on only when the presentation differs
        // from the last one handled. Without a button or a file it leaves m_reminded alone, so a
        // later update tries again, for instance after the first save.
        if (!presentation || presentation == m_reminded || !m_button || !presentation->hasFile())
            return;
        // Set before the settings are read, so that a file that isn't due doesn't cause the search
        // again at the next update.
        m_reminded = presentation;
        FontMissReminderStore store;
        if (!wantsReminders() || !store.isDue(presentation->fullPath()))
            return;
        // The button is the bubble's parent, and the bubble deletes itself on closing, so nobody
        // keeps the pointer.
        new ArrowWidget(m_button, tr("Some fonts of this presentation aren't on this computer.\nClick here to get or replace them."));
        store.record(presentation->fullPath());
    }

    QPointer<QWidget> m_button;
    const void *m_reminded = nullptr; ///< compared, never used
};

class KShapeFontMissButton : public KStatusButton {
public:
    using KStatusButton::KStatusButton;
};

class KxShapeFontMissRemindCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;

    QWidget *createPocketWidget(QWidget *parent) override
    {
        auto *button = new KShapeFontMissButton(parent);
        button->setButtonStyle(KToolButton::ShowIcon | KToolButton::ShowText);
        button->setDefaultCommand(this);
        return button;
    }
    void onTriggered() override
    {
        post("zav_lackfont_click", { { QStringLiteral("clickon"), QStringLiteral("objectbox") }, { QStringLiteral("period"), QStringLiteral("1") } });
        showMissingFontHelp();
    }
    // Static, so that the container below can report that it was shown without having a command at
    // hand. The fields come by value because the source is added to them.
    static void post(const char *name, ZDcInfoC::Fields fields)
    {
        fields.insert(QStringLiteral("source"), QStringLiteral("vyn"));
        ZDcInfoC::instance()->postGeneralEvent(QLatin1String(name), fields);
    }
};

const KCommandRegistration<KVynStatusFontMissingLabelCommand, KxMainWindow> fonts(u"KVynStatusFontMissingLabelCommand");
const KCommandRegistration<KxShapeFontMissRemindCommand> ofShape(u"KxShapeFontMissRemindCommand");

}

KxFontMissRemindContainer::KxFontMissRemindContainer(KCommand *command, QWidget *window)
    : KxQuickHelpBarContainer(window)
{
    setAutoFillBackground(true); // slides may be dark
    setBackgroundRole(QPalette::Base);
    if (QWidget *button = command->createPocketWidget(this))
        layout()->addWidget(button);
}

// Ignores its argument and asks for the selection itself, which is why updateHelpBar() can pass
// null.
bool KxFontMissRemindContainer::needHidding(IKShapeRange *)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // The fonts of the whole presentation are checked first, so the selection is looked up only if
    // something is missing at all.
    drawing::AbstractShape *shape = presentation && !presentation->missingFonts().isEmpty() ? selection::singleShape() : nullptr;
    // The order matters: the fonts of the shape are asked for only once it is known not to be
    // null. A presentation can lack a font that this shape doesn't use, and then the bar stays
    // away.
    return isBusy() || !shape || selection::editedText() || missingFonts(getSlideBase(shape), shape).isEmpty();
}

QRect KxFontMissRemindContainer::anchorRect() const
{
    // Takes the first other visible bar in the window and sits on top of it with a small gap. If
    // that bar begins at 300 on the screen, this one is 30 high and the gap is 2, its top is at
    // 268.
    for (const auto *bar : window()->findChildren<KxQuickHelpBarContainer *>()) {
        if (bar != this && bar->isVisible())
            return { bar->mapToGlobal(QPoint(0, -sizeHint().height() - px(2))), sizeHint() };
    }
    return {}; // anywhere else it would cover somebody's words
}

void KxFontMissRemindContainer::updateHelpBar()
{
    // An invalid rectangle stands for both reasons to hide, an unsuitable shape and no bar to sit
    // on. The bar also hides if it would reach even partly beyond the view.
    const QRect place = needHidding(nullptr) ? QRect() : anchorRect();
    if (!place.isValid() || !getViewPortRect().contains(place))
        return hideContainer();
    // Has to come before show(): the visibility tells a first appearance from a mere move, so each
    // appearance is posted once.
    if (!isVisible())
        KxShapeFontMissRemindCommand::post("zav_lackfont_show", { { QStringLiteral("content"), QStringLiteral("objectbox") } });
    // The anchor is in screen coordinates, while move() expects those of the parent.
    move(parentWidget()->mapFromGlobal(place.topLeft()));
    show();
    raise();
}
