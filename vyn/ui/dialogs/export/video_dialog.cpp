// The show as a video.
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/app/widgets/spin_box.h"
#include "core/app/window/main_window.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/video/video_job.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/export/export_command.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

// Opens the dialog below without a path chosen beforehand.
class KxVynFormatRangeSaveAsCommand : public KxVynExportCommand {
public:
    using KxVynExportCommand::KxVynExportCommand;
    void onTriggered() override { runDialog(ExportVideoDialog, nullptr); }
};
const KCommandRegistration<KxVynFormatRangeSaveAsCommand, KxMainWindow> s_command(u"KxVynFormatRangeSaveAsCommand");

/// By its name, which may have points of its own.
bool isFilm(const QString &path)
{
    // The format is looked up from the whole path, and a format without an entry counts as no
    // film. So "talk.v2" is no film unless v2 is a known ending, and request() makes "talk.v2.mp4"
    // of it.
    const FileType *type = fileType(formatOfPath(path));
    return type && type->way == FileWay::Film;
}

QString filmFilter()
{
    // Qt expects entries such as "Name (*.mp4)" with ";;" between them.
    QStringList entries;
    for (const FileType *type : savedTypes()) {
        if (type->way == FileWay::Film)
            entries += QStringLiteral("%1 (%2)").arg(QCoreApplication::translate("vyn_vyncore", type->description), type->patterns().join(QLatin1Char(' ')));
    }
    return entries.join(QLatin1String(";;"));
}

class KxExportVideoDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxExportVideoDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_path(new QLineEdit(this))
        , m_range(new QComboBox(this))
        , m_numbers(new QLineEdit(this))
        , m_size(new QComboBox(this))
        , m_time(new KDoubleSpinBoxBase(this))
        , m_ownTimes(new QCheckBox(tr("&Use the times that slides have"), this))
        , m_length(new QLabel(this))
    {
        setWindowTitle(tr("Export as Video"));
        setWndClassName(this, "KxExportVideoDlg");
        m_path->setMinimumWidth(int(KQIVStyle::dpiScaled(320)));
        // In seconds; request() turns them into milliseconds, so 0.5 to 600 becomes 500 to 600000.
        m_time->setRange(0.5, 600);
        m_time->setDecimals(1);
        m_time->setValue(5);
        m_time->setSuffix(tr(" seconds"));
        m_ownTimes->setChecked(true);
        auto *browse = new QPushButton(tr("&Browse..."), this);
        // Otherwise Enter in one of the fields could press this button instead of OK, as push
        // buttons in a QDialog are auto-default.
        browse->setAutoDefault(false);
        auto *place = new QHBoxLayout;
        place->addWidget(m_path, 1);
        place->addWidget(browse);
        auto *note = new QLabel(tr("Sounds and films that begin by themselves are part of the video. It is made while you go on working."), this);
        note->setWordWrap(true);
        note->setEnabled(false);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        auto *form = new QFormLayout(this);
        auto *file = new QLabel(tr("&File"), this);
        file->setBuddy(m_path);
        form->addRow(file, place);
        auto *slides = new QHBoxLayout;
        slides->addWidget(m_range);
        slides->addWidget(m_numbers, 1);
        auto *range = new QLabel(tr("S&lides"), this);
        range->setBuddy(m_range);
        // In the order of the enum Range, whose values are compared with the current index.
        // Filling the box moves its index to 0, which must happen before showLength() is
        // connected: m_ok and m_presentation are still null here.
        m_range->addItems({ tr("All"), tr("Selected"), tr("These:") });
        m_numbers->setPlaceholderText(QStringLiteral("1, 3, 5-8"));
        m_numbers->setAccessibleName(tr("Numbers of slides"));
        form->addRow(range, slides);
        form->addRow(tr("&Size"), m_size);
        form->addRow(tr("&Time for a slide"), m_time);
        form->addRow(QString(), m_ownTimes);
        form->addRow(tr("Length"), m_length);
        form->addRow(note);
        form->addRow(buttons);
        connect(browse, &QPushButton::clicked, this, [this] {
            QString kind;
            // The file dialog does not ask about replacing, because accept() does so for typed
            // paths as well. A name without the ending of a film gets one from the filter that was
            // chosen.
            const QString chosen = QFileDialog::getSaveFileName(this, windowTitle(), m_path->text(), filmFilter(), &kind, QFileDialog::DontConfirmOverwrite);
            if (!chosen.isEmpty())
                m_path->setText(isFilm(chosen) ? chosen : withExtension(chosen, kind, {}));
        });
        // Whatever changes the slides or their times leads to showLength(), which also decides
        // whether OK can be pressed.
        connect(m_range, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxExportVideoDlg::showLength);
        connect(m_numbers, &QLineEdit::textChanged, this, &KxExportVideoDlg::showLength);
        connect(m_time, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, &KxExportVideoDlg::showLength);
        connect(m_ownTimes, &QCheckBox::toggled, this, &KxExportVideoDlg::showLength);
        m_ok = buttons->button(QDialogButtonBox::Ok);
        connect(buttons, &QDialogButtonBox::accepted, this, &KxExportVideoDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return ExportVideoDialog; }

    HRESULT dialogUpdate() override
    {
        // Has to be set before document(), request() or slides() run, since they use it unchecked.
        m_presentation = KVApplication::getInstance()->activePresentation();
        if (!m_presentation)
            return E_FAIL;
        // The text shows the full size for this presentation, while the item's data keeps the
        // shorter side, which request() reads back.
        for (const int side : { 2160, 1080, 720, 480 }) {
            const QSize size = sizeOfVideo(document(), side);
            m_size->addItem(QStringLiteral("%1 x %2").arg(size.width()).arg(size.height()), side);
        }
        // The second entry, with 1080 as the shorter side.
        m_size->setCurrentIndex(1);
        // The caller may pass a path that was picked already. It is remembered in m_chosen, so
        // accept() does not ask again about replacing that very file; without one, a place for a
        // copy is suggested.
        const auto *chosen = static_cast<const QString *>(userData());
        m_chosen = chosen ? *chosen : QString();
        m_path->setText(chosen ? *chosen : placeOfCopy(m_presentation, QStringLiteral(".mp4")));
        showLength();
        return S_OK;
    }

    void accept() override
    {
        // Taken once, so that the question about replacing and the export see the same path, with
        // an added ending included.
        VideoRequest request = this->request();
        const QFileInfo file(request.path);
        // An empty path, or a no to the question, returns with the dialog still open. The question
        // is put only for a file that exists and is not the one in m_chosen.
        if (request.path.isEmpty()
            || (file.exists() && request.path != m_chosen
                && !mayReplace(this, request.path, withFile(tr("“%1” exists. Do you want to replace it?"), request.path))))
            return;
        QString problem;
        // When the video cannot be started, the reason is shown and the dialog stays, so the
        // choices can be changed.
        if (startFilm(m_presentation, request, &problem))
            KxShellDialog::accept();
        else
            zMessageBox(this, problem, windowTitle(), BoxWarning);
    }

private:
    VynDocumentLayer *document() const { return m_presentation->coreDocument(); }
    VideoRequest request() const
    {
        VideoRequest request;
        request.path = m_path->text();
        // "talk" becomes "talk.mp4". An empty path stays empty, by which accept() knows that there
        // is none.
        if (!request.path.isEmpty() && !isFilm(request.path))
            request.path += QStringLiteral(".mp4");
        request.slides = slides();
        request.shorterSide = m_size->currentData().toInt();
        // Seconds to whole milliseconds: 2.5 becomes 2500.
        request.slideTime = qRound(m_time->value() * 1000);
        request.usesOwnTimes = m_ownTimes->isChecked();
        zbase::tv_bstr folder;
        m_presentation->get_Path(folder.put());
        request.folder = folder.toQString();
        return request;
    }
    /// Identities of the chosen ones, empty for all.
    QVector<int> slides() const
    {
        // Also empty when nothing is selected or the numbers cannot be read, although empty means
        // all to the receiver. showLength() keeps the cases apart by disabling OK unless All is
        // chosen or at least one identity was found.
        QVector<int> ids;
        // Passes over null and over slides that give no identity.
        const auto add = [&ids](ISlide *slide) {
            int id = 0;
            if (slide && SUCCEEDED(slide->getSlideId(&id)))
                ids.append(id);
        };
        if (m_range->currentIndex() == Selected) {
            for (ISlide *slide : selection::slides())
                add(slide);
        } else if (m_range->currentIndex() == Numbers) {
            KPrintRangeParser parser(m_presentation, m_numbers->text());
            // People type the numbers that slides show, while item() counts from zero. If
            // numbering begins at 3, the typed 5 leads to item(2), the third slide.
            const int first = slideNumbers(m_presentation).first;
            if (!parser.parseAndApply(false))
                return {};
            for (const auto &[from, to] : parser.ranges()) {
                // A range may run backwards: 8-5 gives the same slides as 5-8, in rising order.
                for (int number = qMin(from, to); number <= qMax(from, to); ++number)
                    add(document()->getPresentation()->slides()->item(number - first));
            }
        }
        return ids;
    }
    void showLength()
    {
        // The field for numbers is shown only while "These:" is chosen.
        m_numbers->setVisible(m_range->currentIndex() == Numbers);
        m_ok->setEnabled(m_range->currentIndex() == All || !slides().isEmpty());
        // Parts of a second are dropped: 125400 ms gives 125 seconds, shown as "2:05". Minutes are
        // not turned into hours, so 3600 seconds read "60:00".
        const int seconds = lengthOfVideo(document(), request()) / 1000;
        m_length->setText(QStringLiteral("%1:%2").arg(seconds / 60).arg(seconds % 60, 2, 10, QLatin1Char('0')));
    }

    // The values are positions in m_range; a new entry needs the same place in both.
    enum Range { All, Selected, Numbers };
    // Null until dialogUpdate() has run.
    KVPresentation *m_presentation = nullptr;
    QPushButton *m_ok = nullptr;
    QString m_chosen; ///< replaced without another question
    QLineEdit *m_path;
    QComboBox *m_range;
    QLineEdit *m_numbers;
    QComboBox *m_size;
    KDoubleSpinBoxBase *m_time;
    QCheckBox *m_ownTimes;
    QLabel *m_length;
};

}

IShellDialogInit *makeExportVideoDialog(QWidget *parent)
{
    // Still without sizes, path and length, which dialogUpdate() fills in.
    return new KxExportVideoDlg(parent);
}

#include "video_dialog.moc"
