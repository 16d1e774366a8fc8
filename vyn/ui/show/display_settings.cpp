/*
 * Finds a program on this computer that arranges displays and starts it, and shows a guide in
 * steps that leads there. The search goes through one table of desktops and programs twice, and
 * its result says whether a program was started. The guide's button runs that search and closes
 * the guide on success; on failure a message comes up and the guide stays open, so that its steps
 * can still be read.
 */
#include "vyn/ui/show/display_settings.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"

#include <QLabel>
#include <QDialogButtonBox>
#include <QProcess>
#include <QPushButton>
#include <QStandardPaths>
#include <QVBoxLayout>

bool openDisplaySettings()
{
    const QString desktop = qEnvironmentVariable("XDG_CURRENT_DESKTOP");
    const struct {
        const char *desktop, *program;
        QStringList arguments;
    } known[] = { { "GNOME", "gnome-control-center", { QStringLiteral("display") } }, { "KDE", "systemsettings", { QStringLiteral("kcm_kscreen") } },
        { "KDE", "systemsettings5", { QStringLiteral("kcm_kscreen") } }, { "XFCE", "xfce4-display-settings", {} }, { "MATE", "mate-display-properties", {} },
        { "Cinnamon", "cinnamon-settings", { QStringLiteral("display") } }, { "LXQt", "lxqt-config-monitor", {} }, { "", "arandr", {} }, { "", "wdisplays", {} } };
    // That of this desktop, else any that is installed.
    for (const bool isOwn : { true, false }) {
        // Order in the table decides when several programs are installed. With "ubuntu:GNOME" as
        // the desktop, the first pass takes gnome-control-center if it is found; if not, the
        // second pass takes the first program of the table that is.
        for (const auto &own : known) {
            const QString program = QStandardPaths::findExecutable(QLatin1String(own.program));
            // A row with an empty desktop name can match in the second pass only: contains() finds
            // an empty string in any text, hence the test of the first character.
            if (!program.isEmpty() && (!isOwn || (*own.desktop && desktop.contains(QLatin1String(own.desktop), Qt::CaseInsensitive))))
                return QProcess::startDetached(program, own.arguments);
        }
    }
    // Reached only when no program of the table is installed. One that is found but doesn't start
    // gives false from inside the loop, and no later row is tried.
    return false;
}

KxVynExtendModeGuideDlg::KxVynExtendModeGuideDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Double-Screen Extended Mode Wizard"));
    setWndClassName(this, "KxVynExtendModeGuideDlg");
    auto *column = new QVBoxLayout(this);
    const QString steps[] = { tr("Use extend mode to show the speaker view and playing view on different monitors. The audience can only see the process of slide "
                                 "shows and the operation of drawing marks. The speaker can run other programs or perform other operations without the audience's noticing"),
        tr("1. Connect the second monitor and open the display settings."), tr("2. Let the desktop extend to it instead of showing the same on both."),
        tr("3. Keep the monitor in front of you as the primary one."),
        tr("4. Choose the other one at “Show On” and tick “Use Presenter View”.") };
    for (const QString &step : steps) {
        auto *label = new QLabel(step, this);
        label->setWordWrap(true);
        label->setMinimumWidth(px(340));
        column->addWidget(label);
    }
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    // ActionRole makes the box send neither accepted nor rejected, so the click can leave the
    // dialog open.
    auto *open = buttons->addButton(tr("&Setting"), QDialogButtonBox::ActionRole);
    connect(open, &QPushButton::clicked, this, [this] {
        if (openDisplaySettings())
            accept();
        else
            zMessageBox(this, tr("This desktop has no display settings that could be opened."), {}, BoxInformation);
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(buttons);
}
