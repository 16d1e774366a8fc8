#pragma once
#include <QStringList>

#include <functional>

/// What the command line asks for, read once.
class KxStartup {
public:
    enum DoSomeThingWhenNoFiles { Nothing = 0 };
    enum AppMode : uint32_t { RpcMode = 4, NoWindowMode = 0x10 };
    enum RunState : uint32_t { NormalStart = 1, NoWindow = 0x10, NoNewDocument = 0x100 };

    explicit KxStartup(int objectId, DoSomeThingWhenNoFiles = Nothing, bool = true);

    uint32_t getAppMode() const { return m_mode; }
    uint32_t runState() const { return m_runState; }
    QStringList getFileList() const { return m_files; }
    /// Mistyped, most likely; empty when all are known.
    QString unknownOption() const { return m_unknownOption; }
    /// The first file with this extension, such as ".pps"; empty when there is none.
    QString getAOpenFile(const QString &extension) const;
    bool hasSurFace() const { return !(m_mode & NoWindowMode); }
    bool hasSplash(bool launcherShows) const { return hasSurFace() && !m_noSplash && !launcherShows; }
    bool canNewInstance() const { return true; }
    bool processUpdate(const std::function<void()> &) const { return true; }
    QString getCvtOfdPipelineName() const { return m_pipeline; }
    enum FileWork { OpensFiles, PrintsFiles, ConvertsFiles };
    /// What becomes of the files; whoever prints or converts them has no window.
    FileWork fileWork() const { return m_fileWork; }
    bool opensReadOnly() const { return m_opensReadOnly; }
    /// Where all work in views is written down; empty: it isn't.
    QString recordingFile() const { return m_record; }
    /// The script to run instead of waiting for the user; empty on a normal start.
    QString getScript() const { return m_script; }
    QStringList getScriptArguments() const { return m_scriptArguments; }
    /// Where it stands what this process is to make of a presentation, such as a video; empty on a normal start.
    QString jobFolder() const { return m_jobFolder; }
    // A presentation that is made of an outline, in a design from a file.
    QString getAiOutlinePath() const { return m_outline; }
    QString getAiThemePath() const { return m_theme; }
    void notifyCoreInitCompleted() { }
    void setProcessInitComplete() { }
    void term() { }
    int GetBrowerWinID() const { return 0; }
    int objectId() const { return m_objectId; }

private:
    void read(const QStringList &arguments);
    void workWithoutWindow();
    /// --script FILE [--visible] [ARGUMENT...]: all that follows belongs to the script.
    void readScript(QStringList rest);

    int m_objectId;
    uint32_t m_mode = 0, m_runState = NormalStart;
    QStringList m_files;
    QString m_pipeline, m_record, m_script, m_jobFolder, m_outline, m_theme, m_unknownOption;
    QStringList m_scriptArguments;
    FileWork m_fileWork = OpensFiles;
    bool m_noSplash = false, m_opensReadOnly = false;
};
