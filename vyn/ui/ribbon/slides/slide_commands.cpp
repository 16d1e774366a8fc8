#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/undo_command.h"
#include "core/app/window/main_window.h"
#include "core/layer/format_guard.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

/// A new slide, or a new master where those are shown.
class KxVynShortcut_Ctrl_M : public KxLegacyTriggerCommand {
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    void onTriggered() override
    {
        IKVynView *view = selection::view();
        switch (view ? view->GetKind() : -1) {
        case ThumbnailsView:
        case SlideView:
        case NotesView:
        case OutlineView:
        case SorterView:
        case NotesPageView:
            setZavCmd(QStringLiteral("NewSlide"));
            return click();
        case MasterThumbnailsView:
        case MasterView:
            setZavCmd(QStringLiteral("NewSlideMaster"));
            return click();
        default:
            return;
        }
    }
};

/// A proportion of slides: "16:9". Changes the width; the height stays.
class KxVynSlideSizeCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString aspectRatio READ aspectRatio WRITE setAspectRatio)
public:
    using KTriggerCommand::KTriggerCommand;
    QString aspectRatio() const { return m_text; }
    void setAspectRatio(const QString &text)
    {
        const QStringList parts = text.split(QLatin1Char(':'));
        if (parts.size() != 2 || parts[1].toInt() <= 0 || parts[0].toInt() <= 0)
            return;
        m_text = text;
        m_ratio = parts[0].toDouble() / parts[1].toDouble();
    }
    void copyProperties(KCommand *target) override
    {
        KTriggerCommand::copyProperties(target);
        target->setProperty("aspectRatio", m_text);
    }
    void update() override
    {
        const QSizeF size = slideSize(selection::presentation());
        setEnabled(!size.isEmpty() && !isActiveDocumentReadOnly());
        const double ratio = size.isEmpty() ? 0 : size.width() / size.height();
        setCheckedHint(qAbs(ratio - m_ratio) <= 0.001 * qMin(ratio, m_ratio));
    }
    void onTriggered() override
    {
        IPresentation *presentation = selection::presentation();
        const QSizeF size = slideSize(presentation);
        const QSizeF wanted(qRound(size.height() * m_ratio), size.height());
        ScaleSlideMode mode = ScaleSlideMode::EnsureFit;
        if (size.isEmpty() || wanted == size || !askScaleMode(&mode))
            return;
        changeInStep(KxApplication::coreApplication(), QObject::tr("Slide Size"), [&] { resizeSlides(presentation, wanted, mode); });
    }

private:
    QString m_text;
    double m_ratio = 1;
};

const KCommandRegistration<KxVynShortcut_Ctrl_M, KxMainWindow> newSlide(u"KxVynShortcut_Ctrl_M");
const KCommandRegistration<KxVynSlideSizeCommand, KxMainWindow> slideSizes(u"KxVynSlideSizeCommand");
const KCommandRegistration<KxUndoListCommand, KxMainWindow> undo(u"KxVynUndoListCommand");

}

#include "slide_commands.moc"
