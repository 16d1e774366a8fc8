/*
 * Runs what a script asks of an object by name: to read, to set or to call. access() looks the
 * member up in the object's Interface, lets a Call convert the arguments, runs the member's
 * function and turns a failing HRESULT into a sentence for the person who wrote the script.
 * ApiDispatch puts the same behind IDispatch: GetIDsOfNames() gives a name a number from its place
 * in m_names, and Invoke() goes from the number back to the name before it calls access(). So the
 * entries of m_names must keep their places as long as numbers are in use.
 */
#include "modules/vynapi/api_dispatch.h"

#include "core/base/core_object.h"
#include "core/base/strings.h"
#include "core/layer/application.h"
#include "core/runtime/typing.h"
#include "modules/vynapi/api_call.h"
#include "modules/vynapi/api_table.h"
#include "modules/vynapi/macro_recorder.h"
#include "modules/vynapi/script_session.h"
#include "modules/vynapi/usual_arguments.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/presentation/undo/dropped_steps.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/shape_actions.h"

#include <QFileInfo>

#include <algorithm>
#include <cstring>
#include <optional>

namespace script {

static QString reason(HRESULT hr, Access how)
{
    static const struct {
        HRESULT code;
        const char *text;
    } texts[] = {
        { E_NOTIMPL, "is not implemented" },
        { E_ACCESSDENIED, "is not allowed here" },
        { E_OUTOFMEMORY, "ran out of memory" },
        { STG_E_FILENOTFOUND, "can't find the file" },
        { REGDB_E_CLASSNOTREG, "knows no program for this class: name a file" },
        { STG_E_ACCESSDENIED, "has no right to use the file" },
        { E_DISKFULL, "can't write: the disk is full" },
        { STG_E_MEDIUMFULL, "can't write: the disk is full" },
        { IoUnknownFormat, "doesn't know this kind of file" },
        { IoPasswordNeeded, "needs a password" },
        { IoStoppedByUser, "was stopped" },
        { E_ABORT, "was stopped" },
        { SaveCancelled, "was stopped" },
        { SaveWouldLoseWorkOfOthers, "would replace what another program changed meanwhile: save under another name" },
        { SaveNeedsName, "needs a file: call SaveAs first" },
        { EditLocked, "is not allowed here: the presentation can't be changed" },
        { STG_E_PATHNOTFOUND, "can't find the folder" },
        { STG_E_INVALIDNAME, "doesn't take this file name" },
        { STG_E_FILEALREADYEXISTS, "would replace a file" },
        { RenameInUse, "can't replace a presentation that is open" },
        { STG_E_INVALIDHEADER, "finds the file damaged" },
        { STG_E_READFAULT, "can't read the file" },
        { STG_E_WRITEFAULT, "can't write the file" },
        { IoNoReadPermission, "has no right to read the file" },
        { IoNoAcceptor, "doesn't know this kind of file" },
        { IoAlreadyTold, "can't read the file: a message told why" },
        { OLE_E_NOTRUNNING, "finds no printer" },
        { ViewNotActive, "is an invalid request. To select a shape, its view must be activated." },
    };
    // The first row with the code wins. E_ACCESSDENIED is passed over for reading, so it ends as
    // “has no value here” there, but as “is not allowed here” for setting and calling.
    for (const auto &row : texts) {
        if (row.code == hr && !(hr == E_ACCESSDENIED && how == Access::Read))
            return QString::fromLatin1(row.text);
    }
    if (hr == E_FAIL || hr == E_ACCESSDENIED || hr == E_UNEXPECTED || hr == E_NOINTERFACE)
        return how == Access::Read ? QStringLiteral("has no value here")
            : how == Access::Write ? QStringLiteral("can't be set to this here")
                                   : QStringLiteral("isn't possible here");
    // Codes without a text show as eight hex digits, such as “failed (0x80020012)”.
    return QStringLiteral("failed (0x%1)").arg(uint32_t(hr), 8, 16, QLatin1Char('0'));
}

static QString written(const std::vector<KVariant> &given)
{
    // An argument that was left out keeps its place as a gap: (1, , 3).
    QStringList values;
    for (const KVariant &value : given)
        values.append(isMissingVariant(value) ? QString() : written(value));
    return QStringLiteral("(%1)").arg(values.join(QLatin1String(", ")));
}

/// Names the values that a member refuses.
static QString refusal(const std::vector<KVariant> &given, HRESULT hr, Access how, bool isItem)
{
    // Other codes give an empty text, which tells access() to take its words from reason().
    const bool refuses = hr == E_INVALIDARG || hr == DISP_E_BADINDEX || hr == DISP_E_TYPEMISMATCH;
    if (!refuses || given.empty())
        return !refuses ? QString() : how == Access::Read ? QStringLiteral("has no value here") : QStringLiteral("isn't possible here");
    if (how == Access::Write)
        return QStringLiteral("can't be ") + written(given[0]);
    if (isItem)
        return QStringLiteral("has no item ") + written(given[0]);
    return QStringLiteral("doesn't take ") + written(given);
}

/// Many count from 0, or think of what comes before.
static QString placeHint(const Member &member, const std::vector<KVariant> &given)
{
    static const QStringList places { QStringLiteral("index"), QStringLiteral("toPos"), QStringLiteral("row"), QStringLiteral("column") };
    const QStringList names = QString::fromLatin1(member.arguments).split(QLatin1Char(' '));
    // Names and values are paired by position, as far as both lists go. For the names “name index”
    // and the values (“a”, 0) the answer is “: index counts from 1”.
    for (int i = 0; i < std::min(names.size(), int(given.size())); ++i) {
        const VariantArg value(given[size_t(i)]);
        if (places.contains(names[i]) && value.isNumber() && !value.toLong())
            return QStringLiteral(": %1 counts from 1").arg(names[i]);
    }
    return {};
}

bool isAlive(IUnknown *object)
{
    if (dynamic_cast<const GoneObject *>(object))
        return false;
    // An object lives only as long as everything above it, so one destroyed parent is enough to
    // make it unusable. Objects without IKCoreObject have no such chain and count as alive.
    const auto core = zbase::queryInterface<IKCoreObject>(object);
    for (IKCoreObject *part = core.get(); part; part = part->GetParent()) {
        if (part->IsDestroyed() || !part->IsObjectValid())
            return false;
    }
    return true;
}

bool isMethod(IUnknown *object, const QString &name)
{
    const Interface *face = Interface::of(object);
    // A property that takes arguments counts as a method. If the name can be read at all, its Get
    // entry alone decides.
    const Member *read = face ? face->find(name, Get) : nullptr;
    return read ? *read->types != 0 : face && face->find(name, Method); // some values are asked for with arguments
}

bool mayChange(IUnknown *object, const QString &name)
{
    const Interface *face = Interface::of(object);
    // Names that can be read are out, and so are default members: only other methods are taken to
    // change something.
    const Member *method = face && !name.isEmpty() && !face->find(name, Get) ? face->find(name, Method) : nullptr;
    return method && !(method->flags & Default);
}

/// What every object knows: the one that it belongs to, and the program. Nothing for other names.
static std::optional<KVariant> relativeOf(IUnknown *object, const QString &name)
{
    const auto core = zbase::queryInterface<IKCoreObject>(object);
    if (!core)
        return std::nullopt;
    if (name.compare(QLatin1String("Application"), Qt::CaseInsensitive) == 0)
        return KVariant(static_cast<IUnknown *>(core->GetApplication()));
    if (name.compare(QLatin1String("Parent"), Qt::CaseInsensitive) != 0)
        return std::nullopt;
    // What no description knows is the program's own; above the application there is nothing else.
    IKCoreObject *parent = core->GetParent();
    // If no parent has a description, the answer holds a null object. That still differs from
    // nullopt, which would make the name an unknown one.
    while (parent && !Interface::of(parent))
        parent = parent->GetParent();
    return KVariant(static_cast<IUnknown *>(parent));
}

/// The table's functions expect the very interface that lists the member.
static zbase::tv_stdptr<IUnknown> faceWith(IUnknown *object, const Interface *face, const Member *member)
{
    zbase::tv_stdptr<IUnknown> self;
    // Goes up from the object's own interface until it gets the one that owns the member. The
    // result is null if the object answers neither for that one nor for its own.
    for (const Interface *home = face; home && !self; home = home->base()) {
        if (home->owns(member))
            object->QueryInterface(home->iid(), self.putVoid());
    }
    // Not every class answers for its bases, but each interface begins with them.
    if (!self)
        object->QueryInterface(face->iid(), self.putVoid());
    return self;
}

/// Of a property that can be read and is no object.
static std::optional<QString> valueOf(IUnknown *object, const Interface *face, const QString &name)
{
    const Member *read = face->find(name, Get);
    // Properties with arguments, objects, lists and failed reads all end as nullopt, which equals
    // no text when access() compares values.
    const auto self = read && !*read->types ? faceWith(object, face, read) : nullptr;
    Call call({});
    const bool isKnown = self && SUCCEEDED(read->run(self.get(), call)) && call.result().vt != VT_UNKNOWN && !(call.result().vt & VT_ARRAY);
    return isKnown ? std::make_optional(call.result().toQString()) : std::nullopt;
}

Outcome access(IUnknown *object, const QString &name, Access how, std::vector<KVariant> arguments)
{
    Outcome outcome;
    if (!object) { // such as the slides of a presentation that a macro has closed while it is recorded
        outcome.error = QStringLiteral("There is nothing that has “%1”").arg(name);
        outcome.code = E_POINTER;
        return outcome;
    }
    const Interface *face = Interface::of(object);
    QString title = face ? face->displayName() : QStringLiteral("The object");
    if (title.startsWith(QLatin1String("Zav")))
        title.remove(0, 3); // nothing that people write
    const auto fail = [&](const QString &text, HRESULT code) {
        outcome.error = text;
        outcome.code = code;
        return outcome;
    };
    const Member *member = nullptr;
    // An empty name asks for the default member. A call may also land on a property, because some
    // are read with arguments.
    if (face && name.isEmpty())
        member = face->defaultMember();
    else if (face)
        member = face->find(name, how == Access::Read ? Get : how == Access::Write ? Put : Method | Get);
    const QString where = name.isEmpty() ? title : title + QLatin1Char('.') + name;
    // Asked only if the interface doesn't list the name itself. This comes before isAlive(), so
    // these two names are answered without that check.
    if (const auto relative = member || how == Access::Write ? std::nullopt : relativeOf(object, name)) {
        outcome.value = *relative;
        return outcome;
    }
    if (!member) {
        // Tells a property that has no setter from a name that doesn't exist.
        const bool readOnly = how == Access::Write && face && face->find(name, Get);
        return fail(readOnly ? QStringLiteral("%1 can only be read").arg(where)
                             : QStringLiteral("%1 has no member “%2”").arg(title, name),
            DISP_E_UNKNOWNNAME);
    }

    if (!isAlive(object))
        return fail(where + QStringLiteral(" can't be used: it was closed or deleted"), E_FAIL);

    // Has to come before faceWith() and Call: the member may be replaced here, and the arguments
    // are handed over by pointer for changes.
    if (how == Access::Call)
        member = memberMeant(face, member, &arguments);
    const auto self = faceWith(object, face, member);
    if (!self)
        return fail(QStringLiteral("%1 is not implemented").arg(where), E_NOTIMPL);

    const bool isItem = how == Access::Call && member->flags & Default;
    // Words the failure with the arguments as the script gave them. A text from refusal() or from
    // the macro takes the place of both reason() and the file name.
    const auto failed = [&](HRESULT hr) {
        // A macro says more than the call that ran it.
        const bool isMacro = hr == E_FAIL && std::strcmp(member->name, "Run") == 0 && !arguments.empty();
        QString refused = isMacro ? KMacroStore::lastProblem() : refusal(arguments, hr, how, isItem);
        if (!refused.isEmpty() && how == Access::Call)
            refused += placeHint(*member, arguments);
        // In a loop over fifty files one wants to know which.
        const auto textOf = [](const KVariant &given) { return given.vt == VT_BSTR ? given.toQString() : QString(); };
        const bool areFiles = std::count_if(arguments.begin(), arguments.end(), [&](const KVariant &given) { return QFileInfo::exists(textOf(given)); }) > 1;
        // If a file wasn't found, the first text that names no existing file is meant. Otherwise,
        // with several files, they are read again until one fails with the same code: for a sound
        // a.pptx and a damaged b.pptx, b.pptx is named. With one file or none, the first text that
        // isn't empty is taken.
        const auto name = std::find_if(arguments.begin(), arguments.end(), [&](const KVariant &given) {
            const QString text = textOf(given);
            if (text.isEmpty() || hr == STG_E_FILENOTFOUND)
                return !text.isEmpty() && !QFileInfo::exists(text);
            return !areFiles || OpenFreePresentationFileHelper().read(text, nullptr) == hr;
        });
        const bool tells = how == Access::Call && hr != E_NOTIMPL;
        // If no single text can be blamed, E_FAIL shows all arguments, as it says nothing about
        // the cause by itself.
        const QString which = tells && name != arguments.end() ? QStringLiteral(": ") + written(*name)
            : tells && hr == E_FAIL && !arguments.empty()      ? QStringLiteral(": ") + written(arguments)
                                                               : QString();
        return fail(where + QLatin1Char(' ') + (refused.isEmpty() ? reason(hr, how) + which : refused), hr);
    };
    // Call gets a copy for fit() to convert, so that arguments keeps the script's own values for
    // the messages and the recorder.
    Call call(arguments);
    const QString misfit = call.fit(*member);
    if (!misfit.isEmpty())
        return fail(where + QLatin1Char(' ') + misfit, E_INVALIDARG);
    std::optional<MacroRecorder::ScriptCall> recorded;
    // Only setting a property or calling a plain method is recorded. The comparison with Method is
    // exact: a member with a further flag, such as Default, is left out. The entry is made before
    // the run, but succeeded() is called only once the outcome has passed its checks.
    if ((how == Access::Write || (how == Access::Call && member->flags == Method)) && !MacroRecorder::instance().isLooking()) {
        endTyping();
        recorded.emplace(object, QString::fromLatin1(member->name), how == Access::Write, arguments);
    }
    // Made after fit(), which has put the converted value in place 0. The loan gets a pointer to
    // it and so sees the very value that the member will receive.
    const Loan loan(object, member->name, how == Access::Write ? &call.variant(0) : nullptr);
    // Leaves without an error, and before the member has run.
    if (loan.isOver())
        return outcome;
    // The old value is needed only for choices, type 'e', to judge S_FALSE after the run.
    const auto before = how == Access::Write && *member->types == 'e' ? valueOf(object, face, name) : std::nullopt;
    // If this count differs after the run, even a success is reported as an error.
    const int dropped = droppedSteps();
    outcome.code = member->run(self.get(), call);
    if (SUCCEEDED(outcome.code) && how != Access::Read && droppedSteps() != dropped)
        return fail(where + QStringLiteral(" can't change anything while listeners hear of an undo or redo"), E_ACCESSDENIED);
    // What an object can't be told it may be already: then nothing is wrong. A choice of which it says that it does nothing is an
    // error, unless it came from several objects that differ.
    const QString given = how == Access::Write ? KVariant(call.variant(0)).toQString() : QString();
    // If setting 3 fails with E_FAIL but the property reads 3, that becomes S_OK; E_INVALIDARG
    // stays an error even then. If a choice was 1, is set to 5, answers S_FALSE and still reads 1,
    // that becomes E_INVALIDARG. A property that can't be read matches neither case.
    if (FAILED(outcome.code) && outcome.code != E_INVALIDARG && how == Access::Write && valueOf(object, face, name) == given)
        outcome.code = S_OK;
    else if (outcome.code == S_FALSE && before && before != given && given != QLatin1String("-2") && valueOf(object, face, name) == before)
        outcome.code = E_INVALIDARG;
    if (FAILED(outcome.code))
        return failed(outcome.code);
    if (recorded)
        recorded->succeeded();
    // A default member may succeed and still hand out no object. That is treated like a bad index,
    // so the script hears “has no item 7” and doesn't go on with null.
    if (isItem && call.result().vt == VT_UNKNOWN && !call.result().punkVal)
        return failed(DISP_E_BADINDEX);
    outcome.value = call.result();
    if (outcome.value.vt == VT_UNKNOWN)
        loan.begin(outcome.value.punkVal);
    outcome.outs = call.outs();
    return outcome;
}

HRESULT ApiDispatch::GetIDsOfNames(const GUID &, WCHAR **names, uint32_t count, uint32_t, DISPID *ids)
{
    if (!names || !ids || !count)
        return E_INVALIDARG;
    std::fill(ids, ids + count, DISPID_UNKNOWN);
    const QString name = toQString(names[0]);
    const Interface *face = Interface::of(m_object.get());
    if (!face || (!face->find(name, Get | Put | Method) && !relativeOf(m_object.get(), name)))
        return DISP_E_UNKNOWNNAME;
    const auto known = std::find_if(m_names.begin(), m_names.end(),
        [&name](const QString &other) { return other.compare(name, Qt::CaseInsensitive) == 0; });
    // Numbers start at 1 because 0 is DISPID_VALUE: the first name gets 1, the next new one 2, and
    // a known name in other capitals gets its old number. This has to be worked out before
    // push_back(), which may make the iterator invalid.
    ids[0] = DISPID(known - m_names.begin()) + 1;
    if (known == m_names.end())
        m_names.push_back(name);
    return count == 1 ? S_OK : DISP_E_UNKNOWNNAME; // arguments have no names
}

HRESULT ApiDispatch::Invoke(DISPID id, const GUID &, uint32_t, uint16_t flags, DISPPARAMS *given, VARIANT *result,
    EXCEPINFO *exception, uint32_t *)
{
    // As 0 is the default member, the highest valid number equals the size of m_names.
    if (id < 0 || size_t(id) > m_names.size())
        return DISP_E_MEMBERNOTFOUND;
    std::vector<KVariant> arguments;
    // IDispatch passes arguments from last to first: a call with (1, 2) arrives as 2, 1 and is
    // turned round here.
    for (uint32_t i = given ? given->cArgs : 0; i > 0; --i)
        arguments.emplace_back(given->rgvarg[i - 1]);
    const QString name = id == DISPID_VALUE ? QString() : m_names[size_t(id) - 1];
    // Setting is tested first, then calling. Callers that can't tell a method from a property with
    // arguments send both flags; that becomes a call, for which access() finds properties too.
    const Access how = flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF) ? Access::Write
        : flags & DISPATCH_METHOD                                               ? Access::Call
                                                                                : Access::Read;
    Outcome outcome = access(m_object.get(), name, how, std::move(arguments));
    if (!outcome.error.isEmpty()) {
        if (exception) {
            *exception = EXCEPINFO();
            exception->bstrDescription = bstrFrom(outcome.error);
            exception->scode = outcome.code;
        }
        return outcome.code;
    }
    // The member has run by now, so a caller that wants no value still gets the effect.
    if (!result)
        return S_OK;
    VariantClear(result);
    // Objects go out in an ApiDispatch of their own, so that the script can use their members by
    // name in turn. A null object has nothing to wrap and is copied below as it is.
    if (outcome.value.vt == VT_UNKNOWN && outcome.value.punkVal) {
        result->vt = VT_DISPATCH;
        result->pdispVal = zbase::KComObject<ApiDispatch>::create(outcome.value.punkVal);
        return S_OK;
    }
    return VariantCopy(result, &outcome.value);
}

}
