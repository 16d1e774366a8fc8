#pragma once
// Runs scripts that work with the program's objects.
#include <QJSEngine>
#include <QObject>
#include <QStringList>

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>

#include "core/runtime/freed_memory.h"
#include "modules/vynapi/event_listener.h"
#include "modules/vynapi/script_values.h"
#include "vyn/io/filters/long_work.h"

namespace script {

/// Gives scripts the automation objects, and nothing else: no files, no processes, no network.
/// Lives for one run. An object that a script has seen is the same whenever it comes again, and let go once nobody has it.
class ScriptEngine : public QObject {
    Q_OBJECT
public:
    using Printer = std::function<void(const QString &)>;
    ScriptEngine(IUnknown *application, const QStringList &arguments, Printer printer);

    /// Empty when all went well, else "FILE:LINE: message". Name is shown in errors.
    QString run(const QString &source, const QString &name);
    /// For what people wrote themselves, and nothing else: readFile(PATH), writeFile(PATH, TEXT), listFolder(PATH).
    void allowFiles();
    /// For scripts with the program to themselves: replay(FILE) works in its window like a recorded user.
    void standAlone();
    /// Made whenever somebody enters the engine, handlers of events included, and held until he has left: whoever owns it keeps it
    /// alive so, and can stop it.
    using Guard = std::function<std::shared_ptr<void>()>;
    void setGuard(Guard guard) { m_guard = std::move(guard); }
    /// Asked before each event that functions wait for.
    void listenOnlyWhile(std::function<bool()> mayListen) { m_mayListen = std::move(mayListen); }
    /// A function of the texts that were run. False when there is none of this name.
    bool call(const QString &function, const std::vector<KVariant> &arguments, KVariant *result, QString *problem);
    /// Whether functions of it wait for events.
    bool isListening() const { return !m_listeners.empty() || !m_collections.empty(); }
    int lastListener() const { return m_lastListener; }
    enum Reason { ByPeople = 1, OfMemory };
    /// Ends the script at its next step; from any thread. What runs afterwards isn't touched.
    void interrupt(Reason reason = ByPeople);
    /// How long it has been without any call into the program; 0 during one. From any thread.
    std::chrono::milliseconds silence() const;
    /// More memory than it will ever need. From any thread; for engines with a guard.
    bool isInsatiable() const;

    // For the engine's own part that runs inside of it. Objects travel as numbers.
    Q_INVOKABLE QJSValue get(int object, const QString &name);
    Q_INVOKABLE void put(int object, const QString &name, const QJSValue &value);
    Q_INVOKABLE QJSValue call(int object, const QString &name, const QJSValue &arguments);
    /// From 0; null behind the last.
    Q_INVOKABLE QJSValue item(int object, int index);
    Q_INVOKABLE QString describe(int object);
    /// What the language says of an error, in our words where the error was ours.
    Q_INVOKABLE QString messageOf(const QString &said) const;
    Q_INVOKABLE void print(const QString &text);
    /// In a box with such buttons (KBoxFlag); the answer is one of KBoxAnswer. Without anybody there the text is printed,
    /// and nobody agrees.
    Q_INVOKABLE int ask(const QString &text, int buttons, const QString &title);
    /// Null when people cancel.
    Q_INVOKABLE QJSValue askText(const QString &text, const QString &title, QString value);
    /// As its button does in the active window; a refusal or failure is an error.
    Q_INVOKABLE void runCommand(const QString &name, const QJSValue &value);
    Q_INVOKABLE void replay(const QString &file);
    Q_INVOKABLE QString readFile(const QString &path);
    Q_INVOKABLE void writeFile(const QString &path, const QString &text);
    Q_INVOKABLE QStringList listFolder(const QString &path);
    /// What its button shows: enabled, checked, value, caption.
    Q_INVOKABLE QJSValue commandState(const QString &name);
    /// The function hears of the application's events, until the number that this answers is ended.
    Q_INVOKABLE int listen(const QJSValue &handler);
    /// The same for a collection's items.
    Q_INVOKABLE int follow(int object, const QJSValue &handler);
    Q_INVOKABLE void endFollowing(int listener);

private:
    /// A call into the program.
    struct Visit {
        explicit Visit(ScriptEngine *engine);
        ~Visit();
        ScriptEngine *const engine;
        const WithoutEvents inScript;
    };
    struct Entry {
        explicit Entry(ScriptEngine *engine);
        ~Entry();
        const std::shared_ptr<void> guard;
        ScriptEngine *const engine;
    };
    void begin();
    void end();
    void measure();
    void goOn() { m_otherMemory = usedMemory() - m_ownMemory; }
    /// For people, of an outcome that is an error.
    QString problemOf(const QJSValue &outcome) const;
    /// Remembers which member answered, should it be nothing.
    QJSValue answerOf(IUnknown *object, const QString &name, const KVariant &value);
    QJSValue toScript(const VARIANT &value);

    ObjectTable m_objects;
    QObject m_handles; ///< one for each number: the engine finds the object that stands for it again, while it lives
    QJSEngine m_engine;
    QJSValue m_wrap; ///< (handle, use, number): an object of the language
    Printer m_printer;
    Guard m_guard;
    std::function<bool()> m_mayListen;
    int m_entries = 0;
    std::map<int, std::unique_ptr<EventListener>> m_listeners;
    std::map<int, std::unique_ptr<CollectionListener>> m_collections;
    int m_lastListener = 0;
    std::atomic<int> m_interrupted { 0 }; ///< a Reason
    bool m_isAlone = false; ///< no view of the program waits for its end
    std::atomic<int> m_visits { 0 };
    std::atomic<qint64> m_lastVisit { 0 };
    // Bytes: its own when it was last asked, those of the program since, and of both when it began.
    std::atomic<int64_t> m_ownMemory { 0 }, m_otherMemory { 0 }, m_memoryBefore { 0 };
    qint64 m_lastMeasured = 0; ///< milliseconds
    QString m_name; ///< of the text, as problems call it
    QString m_nothing; ///< the member that answered no object just now
};

}
