#pragma once
#include "core/base/com_object.h"
#include "core/base/macro_notify.h"
#include "core/store/transaction.h"
#include "modules/vynapi/page_record.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/command_route.h"

#include <memory>

namespace script {

/// Writes down what people do in the active presentation, as lines of a macro: commands, calls of other programs, and what
/// the mouse and typing changed. What is undone meanwhile is taken out again.
class MacroRecorder final : public zbase::KNonAddRefReleaseUnknown<IKMacroRecorder>, public CommandListener {
public:
    static MacroRecorder &instance();
    ~MacroRecorder();

    /// E_FAIL without a presentation; S_FALSE when it records already.
    HRESULT start();
    /// Ends it. Everything within the body of a function.
    QString stop(const QString &name);

    HRESULT QueryInterface(const GUID &, void **out) override;
    BOOL IsRecording() override { return m_presentation != nullptr; }
    HRESULT EnableRecording(BOOL enable) override;
    BOOL IsRecordingEnabled() override { return m_isEnabled; }
    /// It asks for what the page shows, in the middle of whatever people do.
    bool isLooking() const { return m_isLooking; }
    void called(const zavMacroNotify &call) override;

    /// A changing call by name. As long as it lives the recorder writes it as it was made: the members behind it may go by
    /// other names, and its object may be gone in the end.
    class ScriptCall {
    public:
        /// isSetting: the member gets the first argument as its value.
        ScriptCall(IUnknown *object, const QString &member, bool isSetting, const std::vector<KVariant> &arguments);
        ~ScriptCall();
        ScriptCall(const ScriptCall &) = delete;
        /// It did what was asked.
        void succeeded();

    private:
        friend class MacroRecorder;
        QString m_line;
        bool m_isHeard = false; ///< only members that change something tell of themselves
    };

    void commandBegins(const CommandCall &call) override;
    void commandEnded(const CommandCall &call, HRESULT result) override;

private:
    /// Hears of steps; counted, as whoever tells news holds it meanwhile.
    struct Ears;
    class DialogWatch;

    void stepBegins();
    void stepMade(const QString &name, ZavCommitTransMode mode);
    void stepsUndone(int steps); ///< negative: redone
    void write(const QString &line);
    void look();
    /// After lines that made shapes: what they made gets its variable, unless it has one.
    void writeVariables();

    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<Ears> m_ears;
    QStringList m_lines;
    ScriptCall *m_call = nullptr;
    QString m_selection, m_wanted; ///< statements: what a macro has selected here; what it must have for the command that runs
    QString m_marked; ///< text, when the newest step began
    QString m_argument; ///< of the command that runs, as the macro passes it on
    std::unique_ptr<DialogWatch> m_dialogs; ///< while a command runs
    bool m_hasCommandChanged = false;
    PageRecord m_page, m_beforeStep; ///< as it is known; as it was before the newest step
    std::vector<int> m_marks; ///< how many lines there were before each step
    std::vector<QStringList> m_undone;
    MacroRecorderFinder m_former = nullptr;
    bool m_isEnabled = true, m_inCommand = false, m_wroteStep = false, m_isLooking = false;
};

}
