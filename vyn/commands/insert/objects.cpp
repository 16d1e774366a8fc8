/*
 * Puts files into slides as embedded or linked objects and lets people open, save, convert, play
 * and relink them. Each command is a handler whose run() does the work and whose tell() sets the
 * state of its menu item; both ask for the selection afresh instead of keeping a shape. The verb
 * list and the double click do not repeat that work: they send a command id to the active document
 * window, which leads back to the other handlers. What outlasts a call is small: the list of verb
 * names, and one cached answer on whether the presentation has links.
 */
#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/com_object.h"
#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/base/variant.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/msg_handler.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/serving/play_file.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QTimer>

#include <algorithm>
#include <vector>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

QString text(const char *source) { return QCoreApplication::translate("vyn_vynuil", source); }

void inform(const QString &message) { KVApplication::getInstance()->showMessageBox(message, BoxInformation); }

/// Its owner says who may read it, which a copy inside of a presentation wouldn't heed.
bool isForCertainReaders(const QString &path)
{
    // Walks down through nested storages, and any step that finds nothing leaves a null which the
    // next one passes on. A file that can't be opened, or has no such storages, therefore counts
    // as unrestricted. Only a child of “TransformInfo” with “DRM” somewhere in its name makes the
    // answer true, so other kinds of transform don't stop the insertion.
    QFile file(path);
    const auto root = file.open(QIODevice::ReadOnly) ? readCompoundFile(&file, QStringLiteral("EncryptedPackage")) : nullptr;
    const auto spaces = root ? root->find(QStringLiteral("\6DataSpaces")) : nullptr;
    const auto ways = spaces ? spaces->find(QStringLiteral("TransformInfo")) : nullptr;
    return ways && std::any_of(ways->children.begin(), ways->children.end(), [](const auto &way) { return way->name.contains(QLatin1String("DRM")); });
}

class KCommand_InsertObject final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Without a page or a presentation the path stays empty and the command ends as if the
        // user had cancelled. The lines after that check can thus use both pointers without
        // testing them again.
        const auto page = selection::page();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        std::vector<FileWish> wishes { { text("Link to File") }, { text("Display as icon") } };
        // These are references, so they show what the dialog leaves in the wishes; copies taken
        // here would keep the initial values. The vector must not grow or shrink while they are in
        // use, and the order of its two entries matters.
        const auto &isLinked = wishes[0].isOn, &isIcon = wishes[1].isOn;
        const QString path = page && presentation ? askForFile(nullptr, NamedText("Insert Object").text(), { text("All Files (*)") }, &wishes) : QString();
        if (path.isEmpty())
            return S_FALSE;
        if (isForCertainReaders(path)) {
            inform(withNames(text("Permission for %1 is currently restricted. Files with restricted permission cannot be inserted into this document."), { path }));
            return S_FALSE;
        }
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> added;
        HRESULT hr = createShapes(presentation, page->getShapeTree(), shapes.put());
        const auto add = [&] {
            using namespace oldapi;
            // An object is shown as its content only where its file can be painted here and no
            // icon was asked for. A file that can't be painted gets an icon even with the box
            // unticked, since there would be nothing else to show.
            const HRESULT result = shapes->AddOLEObject(-1, -1, -1, -1, nullptr, zbase::tv_bstr(path).get(), isPaintedHere(path) && !isIcon ? zavFalse : zavTrue,
                nullptr, 0, nullptr, isLinked ? zavTrue : zavFalse, added.put());
            AbstractShape *object = SUCCEEDED(result) ? getCoreShapeOfApiShape(added.get()) : nullptr;
            // An empty placeholder is tried first, and only an object that found none is moved by
            // the offset; one in a placeholder has to stay where the placeholder is. Both happen
            // within the change, together with the insertion itself.
            if (object && !fillEmptyPlaceholder(static_cast<VynIndividualShape *>(object), PlaceholderPicture))
                offsetInsertedShapes(page->getShapeTree(), { object });
            return result;
        };
        if (SUCCEEDED(hr))
            hr = call.change("Insert OLE Object", add);
        // The shape exists only when everything before succeeded, so nothing may touch it ahead of
        // this test. A failure to create the shapes collection ends in the same message as a file
        // that can't be inserted.
        if (FAILED(hr)) {
            inform(withNames(text("“%1” can't be read."), { path }));
        } else {
            makeRoomFor(getCoreShapeOfApiShape(added.get()));
            added->Select(KVariant(true));
        }
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

class KCommand_EditObject final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        AbstractShape *shape = selection::singleShape();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!presentation || !KVynOleCoreObject::isObject(shape))
            return E_FAIL;
        // An empty name means that no file could be made out in the object. It decides below which
        // message fits when opening fails.
        const QString name = KVynOleCoreObject(shape).fileName();
        const HRESULT hr = OpenedObjects::get().open(presentation, shape);
        // True only for linked objects: an embedded one has no file elsewhere that could be
        // missing. isFile() also rejects a folder that stands at the linked path.
        const bool isGone = links::kindOf(shape) != links::Kind::None && !QFileInfo(links::fileOf(shape)).isFile();
        // The user gets one message at most: IoAlreadyTold means that opening has shown its own.
        // Otherwise the most specific cause wins. A missing linked file comes before the question
        // of names, because looking for a program would not help there.
        if (FAILED(hr) && hr != IoAlreadyTold)
            inform(isGone ? text("The linked file is not available.")
                    : name.isEmpty() ? text("Only the program that made this object can open it.")
                                     : withNames(text("There is no program that opens “%1”."), { name }));
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = KVynOleCoreObject::isObject(selection::singleShape());
        // Hidden, not just greyed out, for shapes that are no objects.
        item.setVisible(can);
        item.setEnabled(can);
    }
};

/// The first selected object. Null where its file lies elsewhere, or only the program that made it knows what it is.
AbstractShape *objectWithFile()
{
    // value(0) gives null for an empty selection, where an index would be out of range. Of several
    // selected shapes the first one counts, while the handlers for opening and converting ask for
    // a single shape.
    AbstractShape *shape = selection::shapes().value(0);
    const bool isThere = KVynOleCoreObject::isObject(shape) && links::kindOf(shape) == links::Kind::None && !KVynOleCoreObject(shape).fileName().isEmpty();
    return isThere ? shape : nullptr;
}

class KCommand_OleObjectSaveToFile final : public CommandHandler {
    using CommandHandler::CommandHandler;
    /// Documents that came without a name of their own get one that tells people more.
    static QString nameFor(const QString &name)
    {
        static const NamedText document { "New Document.doc" },
            workbook { "New Workbook.xls" };
        // Two kinds of names are replaced: those ending in “.bin”, in any case, and those whose
        // base is exactly “object”. “report.docx” fits neither and is returned as it is.
        const QFileInfo file(name);
        const bool isBare = !file.suffix().compare(QLatin1String("bin"), Qt::CaseInsensitive);
        if (!isBare && file.completeBaseName() != QLatin1String("object"))
            return name;
        // “oleObject1.bin” becomes “New Document.doc”, because “bin” tells nothing about the
        // content. “object.xlsx” keeps its own ending: it starts with “xls”, so the base comes
        // from the workbook name and the result is “New Workbook.xlsx”. “object.pdf” becomes “New
        // Document.pdf”. The names in these examples are the untranslated ones.
        const QString proposed = (file.suffix().startsWith(QLatin1String("xls")) ? workbook : document).text();
        return isBare ? proposed : QFileInfo(proposed).completeBaseName() + QLatin1Char('.') + file.suffix();
    }
    static QString askForPlace(const QString &name)
    {
        static const NamedText title { "Save As" },
            kinds { "All Files(*.*)" };
        const auto shell = KVApplication::getInstance()->shellService();
        KOpenSaveDlgParams::Wishes wishes;
        wishes.title = title.text();
        wishes.defaultFileName = name;
        wishes.extension = QFileInfo(name).suffix();
        // The label and the pattern are joined by a bar, which gives “All Files(*.*)|*” before
        // translation.
        wishes.filter = kinds.text() + QLatin1String("|*");
        KOpenSaveDlgParams parameters;
        parameters.initSaveParams(wishes);
        tv_stdptr<IROStringsMap> answer;
        // No shell, a cancelled dialog and a missing answer all give an empty path, which run()
        // takes as a cancellation.
        return shell && shell->InputBox(SaveFileBox, &parameters, answer.put()) == InputChosen && answer ? mapValue(answer.get(), u"FileNames")
                                                                                                        : QString();
    }
    HRESULT run(const CommandCall &) override
    {
        AbstractShape *object = objectWithFile();
        const EmbeddedFile file = object ? KVynOleCoreObject(object).file() : EmbeddedFile();
        const QString path = file.name.isEmpty() ? QString() : askForPlace(nameFor(file.name));
        // The order counts: the gate is asked only once a place has been chosen, so cancelling the
        // dialog brings up no further question. A refusal ends quietly with S_FALSE, like a
        // cancellation.
        if (path.isEmpty() || !Gate::ask(Asker::of(KVApplication::getInstance()->activePresentation()), Wish::SaveFile, QString()))
            return S_FALSE;
        const HRESULT hr = writeWholeFile(path, file.bytes);
        if (FAILED(hr))
            inform(withNames(text("“%1” can't be written."), { path }));
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // The same test as in run(), so the item shows only while there is a file to save.
        const bool can = objectWithFile();
        item.setVisible(can);
        item.setEnabled(can);
    }
};

/// Its content, an icon, or nothing but a picture.
class KCommand_ConvertObject final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        AbstractShape *shape = selection::singleShape();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!presentation || !KVynOleCoreObject::isObject(shape))
            return E_FAIL;
        KVynOleCoreObject object(shape);
        const QString name = QFileInfo(object.fileName()).fileName();
        // For an object shown as its content the file name stands in as the label. The dialog thus
        // has a label to offer when the user switches to an icon.
        const ObjectDisplay before { object.isIcon() ? ObjectDisplay::Icon : ObjectDisplay::Content, object.isIcon() ? object.GetLinkRecord().iconLabel : name };
        ObjectDisplay wanted = before;
        // The dialog writes into wanted, and before stays as it was for the comparison. Confirming
        // without having changed the form or the label returns here, so no empty change is made.
        if (runDialog(ObjectDisplayDialog, nullptr, &wanted) != DialogConfirmed || (wanted.form == before.form && wanted.label == before.label))
            return S_FALSE;
        // Showing the content is handed to showContent() and isn't wrapped in the “Convert Object”
        // change below. It can fail when no program here is able to paint the file, which gets a
        // message of its own.
        if (wanted.form == ObjectDisplay::Content) {
            const HRESULT hr = showContent(presentation, shape);
            if (FAILED(hr))
                inform(withNames(text("No program here can show what “%1” holds."), { name }));
            return hr;
        }
        return call.change("Convert Object", [&] {
            // The comma operator gives the lambda S_OK after becomePicture(), whose own result
            // plays no part. Only the icon form can report a failure.
            return wanted.form == ObjectDisplay::Icon ? object.SetIconDisplay({}, 0, wanted.label) : (object.becomePicture(), S_OK);
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = KVynOleCoreObject::isObject(selection::singleShape());
        item.setVisible(can);
        item.setEnabled(can);
    }
};

/// What can be done with an object, as a list. Its first entry is what a double click does.
class KCommand_ObjectVerbs final : public CommandHandler {
    using CommandHandler::CommandHandler;
    struct Verb {
        // Untranslated; GetStrings() translates it when the list is shown.
        const char *name;
        ULONG command; ///< 0: plays it
    };

    // Both GetStrings() and run() build the list here, since the menu sends back only a position.
    // The order and the conditions must stay the same for both. An embedded file that can be
    // painted gives Open 0, Save 1, Convert 2, Play 3; if it is linked, Save is left out and Play
    // moves to 2.
    static std::vector<Verb> verbs()
    {
        AbstractShape *shape = selection::singleShape();
        std::vector<Verb> all { { "Open", CmdEditObject } };
        if (objectWithFile())
            all.push_back({ "Save to File…", CmdOleObjectSaveToFile });
        all.push_back({ "Convert…", CmdConvertObject });
        if (KVynOleCoreObject::isObject(shape) && isPaintedHere(KVynOleCoreObject(shape).fileName()))
            all.push_back({ "Play", 0 });
        return all;
    }
    HRESULT run(const CommandCall &call) override
    {
        const std::vector<Verb> all = verbs();
        // Without a number this is 0, the “Open” entry. A negative number turns into a huge one as
        // size_t, so the single comparison below refuses it too.
        const auto index = size_t(call.number(StateIndex, 0));
        KVDocumentWindow *window = getActiveDocumentWindow();
        if (!window || index >= all.size())
            return E_INVALIDARG;
        // Going through the window makes an entry act just as the command does when it is chosen
        // elsewhere. Playing has no command of its own and is done below.
        if (all[index].command)
            return window->runCommand(all[index].command);
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        const QString file = OpenedObjects::get().fileToShow(presentation, selection::singleShape());
        // The gate is asked about the very file that would be played. A refusal gives S_FALSE and
        // plays nothing.
        return Gate::mayReach(Asker::of(presentation), file) ? playFile(file, {}) : S_FALSE;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(KVynOleCoreObject::isObject(selection::singleShape()));
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        // The handler lives on between menus, so the names of the last selection have to go before
        // new ones are added.
        m_names.clear();
        for (const Verb &verb : verbs())
            m_names.addString(text(verb.name));
        item->setStringList(&m_names);
        return S_OK;
    }

    // A member and not a local, because setStringList() is given its address; it stays valid
    // however long the item uses it.
    KROStringsImpl m_names;
};

/// What the presentation shows of files elsewhere.
class KCommand_ObjectLinks final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static bool hasLinks(KVPresentation *presentation)
    {
        // All shapes are looked through once for each state of the presentation.
        static struct {
            QString presentation;
            uint32_t serial = 0;
            bool answer = false;
        } known;
        // The answer is kept for one presentation at one serial. At serial 5 the first question
        // collects the links and further ones reuse the answer; an edit that leads to serial 6
        // collects again, and so does a switch to another presentation. Anything that adds or
        // removes links has to bring a new serial to be noticed here.
        const QString identity = presentation->coreDocument()->identity();
        const uint32_t serial = presentation->undo().newestSerial();
        if (known.presentation != identity || known.serial != serial)
            known = { identity, serial, !KVynOleLinks(presentation).CollectLinks().empty() };
        return known.answer;
    }
    HRESULT run(const CommandCall &) override
    {
        runDialog(EditLinksDialog, nullptr);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // The order protects hasLinks(), which uses the presentation and its core document without
        // testing either.
        const bool can = presentation && presentation->coreDocument() && hasLinks(presentation);
        item.setVisible(can);
        item.setEnabled(can);
    }
};

/// A double click opens the file behind a shape instead of making it write.
class ObjectOpener : public KFilterUil {
public:
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        if (event != MouseDoubleClick)
            return NotHandled;
        ZavHitTest hit;
        m_layerControl->hitTest(x, y, 0, &hit);
        // The hit only tells that something lies under the pointer. Which object opens follows
        // from the selection, so this counts on the clicked shape being selected by the time the
        // double click arrives.
        if (hit.isEmpty() || !KVynOleCoreObject::isObject(selection::singleShape()))
            return NotHandled;
        // The pane is done with its event before a dialog covers it.
        QTimer::singleShot(0, qApp, [] {
            // Looked up when the timer fires, not when the click came, as the active window may
            // have changed or closed in between.
            if (KVDocumentWindow *window = getActiveDocumentWindow())
                window->runCommand(CmdEditObject);
        });
        return S_OK;
    }
};

}

IKMsgHandler *createObjectOpener(AbstractLayerControl *shapes)
{
    auto *opener = zbase::KComObject<ObjectOpener>::create();
    // OnMouse() uses the layer control without a test, so it has to be set before the filter is
    // handed out.
    opener->setLayerControl(shapes);
    return opener;
}

// The flags name what a command needs: inserting wants a presentation that may be changed and a
// page, converting only the former. Opening, saving, the verb list and the links are given no
// flags.
static KCommand_InsertObject insert({ "InsertObject" }, NeedsChange | NeedsPage);
static KCommand_EditObject edit({ "EditObject" });
static KCommand_OleObjectSaveToFile save({ "OleObjectSaveToFile" });
static KCommand_ConvertObject convert({ "ConvertObject" }, NeedsChange);
static KCommand_ObjectVerbs verbs({ "EditObjectVerbList" });
static KCommand_ObjectLinks objectLinks({ "ObjectLinks" });
