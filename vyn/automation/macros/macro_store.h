#pragma once
#include "core/base/ptr.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/macros.h"
#include "vyn/application/gate/gate.h"

#include <QStringList>
#include <QVector>

#include <memory>

class KVApplication;

/// A text with macros.
struct MacroSource {
    enum Kind { OfPresentation, OfAddIn, OfUser };
    Kind kind = OfUser;
    QString name; ///< "Tools.js", "Deck.pptm"
    QString path; ///< empty for presentations without a file
    QString text;
    Asker owner = Asker::people();
    QString page {}; ///< "Slide3", when they belong to a page of the presentation
    QString presentation {}; ///< the identity of the open one
    zbase::tv_stdptr<IKMacroProject> project = nullptr; ///< of what stays loaded
    QString arrival {}; ///< when they came with a page from another presentation, or with a template

    QString fileModule() const { return name.section(QLatin1Char('.'), 0, 0); }
    /// How its macros are called beside those of others: "Tools".
    QString module() const { return page.isEmpty() ? fileModule() : page; }
    /// Whatever is written there by now. Presentations get other names while they are open.
    bool isSamePlace(const MacroSource &other) const
    {
        return kind == other.kind && page == other.page && (kind == OfPresentation ? presentation == other.presentation : path == other.path);
    }
    /// For people: "Deck.pptm, Slide3".
    QString title() const { return page.isEmpty() ? name : name + QLatin1String(", ") + page; }
};

/// The macros that people can run: those of the open presentations, of add-ins, and of the user's own folder.
class KMacroStore {
public:
    explicit KMacroStore(KVApplication *application)
        : m_application(application)
    {
    }

    /// The program's own.
    static KMacroStore &instance();

    /// Those of the presentation in front come first. withEmpty: also where people could write the first one, be it for the
    /// selected slide.
    QVector<MacroSource> sources(bool withEmpty = false) const;
    /// Where files of the user's own macros lie.
    static QString userFolder();
    /// Where people write their own unless they choose another; perhaps it isn't there yet.
    static MacroSource usualFile();

    /// name: "file!module.macro", file and module may be left out; "Slide3.Next" finds the one of that slide. E_FAIL when there is none of this name.
    /// A file finds its own first, and needs leave for others.
    HRESULT run(const QString &name, const Asker &asker, const SAFEARRAY *arguments, VARIANT *result);
    /// Why the last one that was run by its name failed, for who called it. In English, as all that scripts hear.
    static const QString &lastProblem();
    /// One undo step in each presentation that it changes. Who is asked whether he trusts the text may say no.
    HRESULT run(const MacroSource &source, const QString &macro, const SAFEARRAY *arguments, VARIANT *result, QString *problem);
    /// Ends the macros that listen in presentations that are no longer open, or that people deleted or forbade, or all.
    void endListening(bool all = false);
    /// Whatever goes wrong is told.
    HRESULT runForPeople(const MacroSource &source, const QString &macro, const SAFEARRAY *arguments = nullptr, VARIANT *result = nullptr);
    /// Into its file or presentation. Who writes a text himself, or changes one that he trusts, isn't asked about it.
    HRESULT write(const MacroSource &source, const QString &text);
    /// What people are typing into a presentation goes along in its backups. A null text ends that.
    void setUnsaved(const MacroSource &source, const QString &text);

    // What was recorded lies in a file of its own among the user's macros.
    int recordedCount() const;
    /// lines: a macro called "$name".
    HRESULT keepRecorded(const QString &name, const QString &lines);

    /// Null when the module for scripts is missing.
    IKMacroEngine *engine();
    /// The same, but null until somebody needed it.
    IKMacroEngine *knownEngine() const { return m_engine; }

private:
    /// Macros that wait for events stay loaded until their text changes.
    struct Listening {
        MacroSource source;
        std::shared_ptr<QStringList> macros; ///< that began to wait
    };
    /// Asked whenever something happens: people may have deleted or forbidden them since, in many ways.
    bool mayListen(const MacroSource &source, const QStringList &macros) const;

    KVApplication *const m_application;
    IKMacroEngine *m_engine = nullptr;
    QVector<Listening> m_listening;
    bool m_wasLoaded = false;
};
