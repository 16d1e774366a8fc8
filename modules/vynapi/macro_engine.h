/*
 * Declares the macro side that the program sees: MacroEngine is one object for the whole process
 * that makes a MacroProject from each text and hands recording on to MacroRecorder, while a
 * project owns the script engine in which its macros stay ready between calls.
 */
#pragma once
#include "core/base/com_object.h"
#include "modules/vynapi/macro_recorder.h"
#include "modules/vynapi/script_engine.h"
#include "vyn/api/interfaces/macros.h"

namespace script {

/// Macros of one text, with all that they keep.
class MacroProject : public IKMacroProject {
    Z_MAP_BEGIN(MacroProject)
    Z_ITEM(IKMacroProject)
    Z_MAP_END
public:
    MacroProject(IUnknown *application, const Asker &owner, const std::function<bool()> &mayListen);
    virtual ~MacroProject();

    // Runs the text once, so that its functions exist before run() looks for them. problem must
    // not be null and is empty on success.
    HRESULT load(const QString &name, const QString &text, QString *problem);
    HRESULT run(const QString &macro, const SAFEARRAY *arguments, VARIANT *result, QString *problem) override;
    bool isListening() const override { return m_engine.isListening(); }
    int lastListener() const override { return m_engine.lastListener(); }

private:
    ScriptEngine m_engine;
    QString m_name;
};

class MacroEngine : public zbase::KNonAddRefReleaseUnknown<IKMacroEngine> {
public:
    static MacroEngine &instance();
    HRESULT QueryInterface(const GUID &, void **out) override;
    HRESULT load(const Pass &text, const Asker &owner, const QString &name, const std::function<bool()> &mayListen, IKMacroProject **out, QString *problem) override;
    // Position just behind the function's closing bracket, or -1.
    int endOfFunction(const QString &text, int begin) override;
    void interrupt() override;
    HRESULT startRecording() override { return MacroRecorder::instance().start(); }
    QString stopRecording(const QString &name) override { return MacroRecorder::instance().stop(name); }
    bool isRecording() override { return MacroRecorder::instance().IsRecording(); }
    QString takePrinted() override;
};

}
