#include "core/app/command/command_factory.h"
#include "core/app/style/icon_loader.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

namespace {

/// A copy of a kind that is chosen already. As for whatever else is exported, the presentation keeps its own file.
class KxVynFileMenuFormatSaveAsCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int fileFormat MEMBER m_format) ///< a VySaveFormat
    /// Without an icon of its own the command shows that of files which end so.
    Q_PROPERTY(QString associateSuffix MEMBER m_suffix WRITE setAssociateSuffix)
public:
    using KTriggerCommand::KTriggerCommand;
    void copyProperties(KCommand *target) override
    {
        KTriggerCommand::copyProperties(target);
        target->setProperty("fileFormat", m_format);
        target->setProperty("associateSuffix", m_suffix);
    }
    void setAssociateSuffix(const QString &suffix)
    {
        m_suffix = suffix;
        if (icon().isNull() && !suffix.isEmpty())
            setIcon(KIconLoader::ofFile(QStringLiteral("any.") + suffix));
    }
    void update() override
    {
        setVisible(canSaveFormat(m_format));
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        const auto canExport = [&] { return mayDo(presentation, RightExport) && presentation->coreDocument()->slides()->item(0); };
        setEnabled(presentation && mayDo(presentation, RightSaveAs) && (!isExportFormat(VySaveFormat(m_format)) || canExport()));
    }
    void onTriggered() override
    {
        if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
            saveAsByUser(presentation, SaveWay::Copy, m_format);
    }

private:
    int m_format = FormatPptx;
    QString m_suffix;
};

const KCommandRegistration<KxVynFileMenuFormatSaveAsCommand, KxMainWindow> command(u"KxVynFileMenuFormatSaveAsCommand");

}

#include "save_as_command.moc"
