#pragma once
#include "core/app/application/application.h"

#include <memory>

class KOffscreenInterface;
class KxView;
class KxVynEditLocker;
namespace core_edit_locker {
struct IEditLockCluster;
}

/// The presentation program as one process.
class KxVynApplication : public KxApplication {
    Q_OBJECT
public:
    KxVynApplication(int &argc, char **argv);
    ~KxVynApplication() override;

    static KxVynApplication *instance() { return s_instance; }

    KxMainWindow *createMainWindow(void *, IKMainWindow *core) override;

    /// As the slide in front sees its theme: what it calls text 1 is the first.
    QVector<QColor> getActiveColorMapping() override;

    // The file menu.
    QStringList recentFileList() override;
    void openRecentFile(const QString &path) override;
    void removeRecentFile(const QString &path) override;
    void setRecentFilesMaximum(int count) override;
    /// "readonly": "1" opens it for reading.
    void openDocumentFromParams(const QString &path, const QMap<QString, QString> &parameters) override;

    // Backups, as the options dialog sets them.
    void getAutoSaveFilePath(zbase::tv_wstring *path) override;
    void setAutoSaveFilePath(const QString &path) override;
    /// An IKDisableBackup::BackupMode.
    void setBackupMode(int mode, int minutes) override;
    int GetBackupKeepCacheDays() override;
    void setBackupKeepCacheDays(int days) override;

    /// What other programs that work in a document want to have locked: a core_edit_locker::IEditLockCluster.
    void *editLockCluster() override;
    /// Keeps people out of documents meanwhile.
    KxVynEditLocker &editLocker();

Q_SIGNALS:
    /// For modules that pass its pictures on. It plays as soon as somebody has prepared surfaces.
    void sldShowOffscreenStarted(KOffscreenInterface *show);
    // See ViewNews.
    void newSlidePane(QWidget *pane, KxView *view);
    void newSlideSmartWidget(QWidget *buttons, KxView *thumbnails);

protected:
    bool event(QEvent *event) override;
    bool appCoreNotify(IKApplication *core, zavNotify *notify) override;

private:
    static KxVynApplication *s_instance;
    std::unique_ptr<core_edit_locker::IEditLockCluster> m_lockWishes;
    std::unique_ptr<KxVynEditLocker> m_locker;
};
