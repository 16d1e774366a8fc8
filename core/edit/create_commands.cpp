// Commands that bring new things onto a page: by drawing tools, and pictures from files.
#include "core/base/parameters.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/file_description.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_files.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/selected_formats.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_edit.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/change_hints.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/shell_service.h"
#include "core/layer/uil_control.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/copy_text.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"

#include <QDir>
#include <QFileInfo>

#include <cmath>
#include <memory>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

AbstractLayerControl *paneOf(ICommandHandle *handler)
{
    // The cast checks nothing: the user data must have been set from an AbstractLayerControl
    // pointer. Null is allowed, and the callers test for it.
    return reinterpret_cast<AbstractLayerControl *>(handler->GetUserData());
}

GlobalFilterMgr *toolsOf(ICommandHandle *handler)
{
    AbstractLayerControl *pane = paneOf(handler);
    return pane ? pane->getGlobalFilterMgr() : nullptr;
}

// ---- Drawing tools ----

uint32_t shareTypeOf(int shape)
{
    switch (shape) {
    case DrawCurve:
        return ShareCreateCurve;
    case DrawFreeform:
        return ShareCreatePolygon;
    case DrawScribble:
        return ShareCreateFreeCurve;
    case DrawTextBox:
    case DrawVerticalTextBox:
        return ShareCreateTextBox;
    default:
        break;
    }
    // The mask takes the arrow flags off, so that ShapeLine | DrawArrow is looked up as ShapeLine.
    // Connectors are tested first; what is neither connector, line nor callout gets the general
    // shape tool.
    const int preset = shape & 0xFFFF;
    return isConnectorType(preset)                      ? ShareCreateConnector
        : preset == ShapeLine || preset == ShapeLineInv ? ShareCreateLine
        : IsCallout(preset)                             ? ShareCreateCallout
                                                        : ShareCreateShape;
}

/// What the tool that is on draws; NoValue when none is.
int drawnNow(const GlobalFilterMgr *manager)
{
    const auto *tool =
        manager ? dynamic_cast<const ShapeCreateShareInfo *>(manager->activeShareInfo(ShareDrawingTools)) : nullptr;
    if (!tool)
        return NoValue;
    switch (tool->type()) {
    case ShareCreateCurve:
        return DrawCurve;
    case ShareCreatePolygon:
        return DrawFreeform;
    case ShareCreateFreeCurve:
        return DrawScribble;
    case ShareCreateTextBox:
        return static_cast<const TextBoxCreateShareInfo *>(tool)->vertical ? DrawVerticalTextBox : DrawTextBox;
    default:
        // Puts together again what startDrawing took apart, arrowHeads 1 becoming DrawArrow and 2
        // DrawDoubleArrow. The buttons compare this value with their own, so both directions have
        // to stay in step.
        return tool->shapeType | (tool->arrowHeads == 1 ? DrawArrow : tool->arrowHeads == 2 ? DrawDoubleArrow : 0);
    }
}

HRESULT startDrawing(GlobalFilterMgr *manager, int shape, ULONG command, OLECMDEXECOPT option)
{
    if (!manager)
        return E_FAIL;
    auto *tool = dynamic_cast<ShapeCreateShareInfo *>(manager->getShareInfo(shareTypeOf(shape)));
    if (!tool)
        return E_FAIL;
    tool->setActive();
    // Values from DrawCurve on name tools without a preset, hence the zeros for them. ShapeLine |
    // DrawArrow is split into shapeType ShapeLine and arrowHeads 1. Both fields are written on
    // every start, so that no arrow from an earlier use of the same tool stays behind.
    tool->shapeType = shape < DrawCurve ? shape & 0xFFFF : 0;
    tool->arrowHeads = shape >= DrawCurve ? 0 : shape & DrawArrow ? 1 : shape & DrawDoubleArrow ? 2 : 0;
    tool->command = command;
    tool->continuous = option & ExecuteUntilCancelled;
    if (tool->type() == ShareCreateTextBox)
        static_cast<TextBoxCreateShareInfo *>(tool)->vertical = shape == DrawVerticalTextBox;
    return S_OK;
}

/// The gallery of shapes.
class KCmdCreateShape : public KCommandPresentation {
public:
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(paneOf(this) && paneOf(this)->canEdit());
        item->setValue(drawnNow(toolsOf(this)));
        return S_OK;
    }
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *) override
    {
        ZVALUE shape = NoValue;
        if (arguments)
            arguments->getParam(group, stateCode(StateValue, id), nullptr, &shape);
        return shape < 0 ? S_FALSE : startDrawing(toolsOf(this), int(shape), id, option);
    }
};

/// Buttons for one kind of shape each. Pressed again they end the tool.
class KCmdShapeCreation : public KCommandPresentation {
public:
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        const int shape = shapeOf(id);
        item->setEnabled(shape != NoValue && paneOf(this) && paneOf(this)->canEdit());
        // An unknown id must be ruled out first: with no tool on, drawnNow gives NoValue too, and
        // the button would look pressed.
        item->setChecked(shape != NoValue && drawnNow(toolsOf(this)) == shape);
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT option, IDataPump *, IKApplication *) override
    {
        const int shape = shapeOf(id);
        GlobalFilterMgr *manager = toolsOf(this);
        if (shape == NoValue || !manager)
            return E_FAIL;
        // With ExecuteUntilCancelled a second press doesn't end the tool. It goes on to
        // startDrawing, which sets continuous, so a tool started for one shape can be turned into
        // one that stays on.
        if (drawnNow(manager) == shape && !(option & ExecuteUntilCancelled)) {
            manager->deActive(ShareDrawingTools);
            return S_OK;
        }
        return startDrawing(manager, shape, id, option);
    }

private:
    // Ties the buttons to shapes for both Get and Exec. The values must be just what drawnNow
    // gives back for the running tool, arrow flag included, or the button neither looks pressed
    // nor ends its tool.
    static int shapeOf(ULONG id)
    {
        switch (id) {
        case CmdInsertLine:
            return ShapeLine;
        case CmdInsertArrow:
            return ShapeLine | DrawArrow;
        case CmdInsertRectangle:
            return ShapeRect;
        case CmdInsertOval:
            return ShapeEllipse;
        case CmdInsertTextboxHorizontal:
            return DrawTextBox;
        case CmdInsertTextboxVertical:
            return DrawVerticalTextBox;
        default:
            return NoValue;
        }
    }
};

/// Back to the arrow that selects.
class KCmdShapeSelectTool : public KCommandPresentation {
public:
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const GlobalFilterMgr *manager = toolsOf(this);
        item->setEnabled(manager != nullptr);
        item->setChecked(manager && !manager->hasTool());
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        GlobalFilterMgr *manager = toolsOf(this);
        if (!manager)
            return E_FAIL;
        manager->deActive(ShareDrawingTools);
        manager->deActive(SharePainters);
        return S_OK;
    }
};

// ---- Placing what needs no drawing ----

/// The drawing of the page that the pane shows, also while nothing on it is selected.
ShapeTreeControl *drawingOf(AbstractLayerControl *control)
{
    // Looks at the control itself, then follows the active sub-layer down, and searches the direct
    // children just where no sub-layer is active. Once there is an active one, its answer is
    // final, even if it is null. A null control passes through all the steps and gives null.
    if (auto *drawing = dynamic_cast<ShapeTreeControl *>(control))
        return drawing;
    if (AbstractLayerControl *active = control ? control->getActiveSubLayerCtrl() : nullptr)
        return drawingOf(active);
    for (AbstractLayerControl *below : control ? control->getSubLayerControls() : QList<AbstractLayerControl *>()) {
        if (auto *drawing = dynamic_cast<ShapeTreeControl *>(below))
            return drawing;
    }
    return nullptr;
}

class KCmdShapeInsertWordArt : public KCommandPresentation {
public:
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(paneOf(this) && paneOf(this)->canEdit());
        item->setChecked(false);
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        ShapeTreeControl *drawing = drawingOf(paneOf(this));
        if (!drawing || !drawing->canEdit())
            return E_FAIL;
        // Read before the new box is made and selected, because that replaces the selection. Text
        // is copied into the box just when the selection is a TextSelection; otherwise write()
        // puts in the sample text.
        const TextTarget selected = application ? selectedTexts(application->activeView()) : TextTarget();
        const bool isText = !selected.isEmpty() && dynamic_cast<TextSelection *>(selected.range());
        AbstractShape *box = nullptr;
        {
            // The inner block closes the step before the new box is selected and opened for
            // typing. Leaving early on a failure doesn't reach step.done, so the step isn't marked
            // as finished.
            KTransToolGuard step(drawing->getTransactionTool(), "Insert WordArt");
            const std::unique_ptr<KDynamicShapeFactory> factory(drawing->getShapeTree()->createDynamicShapeFactory());
            box = factory->createTextBox(ShapeRect, true, false);
            ShapeVisual *visual = drawing->visualOf(box);
            if (!visual || !write(box, isText ? &selected.first() : nullptr))
                return E_FAIL;
            const QPointF centre = pageOf(drawing).center();
            // A provisional rectangle around the middle: on a page of 14400 by 10800 it starts at
            // (3600, 4700). After fitting, the rectangle is read back and centred once more,
            // because a new size can move its middle.
            visual->setAnchorRect({ centre - QPointF(Width, Height) / 2, QSizeF(Width, Height) });
            if (visual->textFrameVisual()) {
                visual->textFrameVisual()->autoFit(0);
                QRectF place = visual->getAnchorRect();
                place.moveCenter(centre);
                visual->setAnchorRect(place);
            }
            step.done = 1;
        }
        drawing->shapeSelection()->selectModel(box, ReplaceSelection);
        if (auto *edit = dynamic_cast<KShapeEdit *>(drawing->getUilControl()->GetSelectionUil()))
            edit->enterWholeText();
        return S_OK;
    }

private:
    static constexpr double Width = 7200, Height = 1400; // twips, until the text says what it takes
    // 54 points at 20 twips each, thus 1080.
    static constexpr int FontSize = 54 * 20;

    static bool write(AbstractShape *box, const TextPiece *selected)
    {
        AbstractTextFrameProperty *property = box->makeTextFrameProperty();
        if (!property)
            return false;
        // Without wrapping, a line ends just where the text itself breaks, and the shape takes its
        // size from the text. The autoFit call in Exec builds on both settings, so they are made
        // before any text goes in.
        property->setTextWrap(TextWrapEnum::None);
        property->setAutoFit(TextAutoFit::ShapeToText);
        if (selected && copySelectionTextToFrame(box->textFrame(), *selected) == S_OK)
            return true;
        AbstractTextStream *stream = box->textFrame()->ensureTextStream();
        tv_stdptr<IKTextRange> range;
        if (!stream || FAILED(box->textFrame()->GetTextRange(range.put())))
            return false;
        const QString text = NamedText("Your text here").text();
        range->InsertText(reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr);
        zav::KPropertyBagRef format(getDefaultTextPropTable());
        format.set(Chp::FontSize, FontSize);
        format.set(Chp::Bold, 1);
        // What is typed instead stays in the middle too.
        zav::KPropertyBagRef middle(getDefaultTextPropTable());
        middle.set(Pap::Alignment, TxAlignCenter);
        // The formats need text to lie on, so they follow the insertion. If either call fails,
        // Exec returns E_FAIL.
        return SUCCEEDED(stream->SetTextPropEx({ 0, text.size() }, format.get(), TxMerge, 0, 0, nullptr))
            && SUCCEEDED(stream->SetParaProp({ 0, text.size() }, middle.get(), TxMerge, 0, 0));
    }
};

// ---- Pictures ----

constexpr int OpenFileBox = 0x3000;

IKShellService *shellOf(IKApplication *application)
{
    // The box belongs to the application, which is not counted.
    IKShellService *shell = nullptr;
    if (application && application->shellApplication())
        application->shellApplication()->QueryInterface(iidOf<IKShellService>(), reinterpret_cast<void **>(&shell));
    return shell;
}

/// A name may hold what stands between several.
QStringList filesNamed(const QString &names)
{
    // So the whole string is tried as one file first: an existing a;b.png stays whole, while
    // a.png;b.png; is split into two, its empty last part dropped.
    return QFileInfo::exists(names) ? QStringList(names) : names.split(QLatin1Char(';'), Qt::SkipEmptyParts);
}

QStringList askForPictures(IKApplication *application, bool several)
{
    IKShellService *shell = shellOf(application);
    if (!shell)
        return {};
    KOpenSaveDlgParams::Wishes wishes;
    wishes.title = NamedText("Insert Picture").text();
    wishes.filter = NamedText("All Pictures").text() + QLatin1Char('|')
        + zpt::picturePatterns(QLatin1Char(';'));
    wishes.options = several ? KOpenSaveDlgParams::SeveralFiles : 0;
    wishes.folder = pictureFolder();
    KOpenSaveDlgParams parameters;
    parameters.initOpenParams(wishes);
    tv_stdptr<IROStringsMap> answer;
    // Anything but 1 counts as cancelled. Callers see the same empty list as for an answer without
    // files, and treat both alike.
    if (shell->InputBox(OpenFileBox, &parameters, answer.put()) != 1)
        return {};
    const QStringList files = filesNamed(mapValue(answer.get(), u"FileNames"));
    if (!files.isEmpty())
        setPictureFolder(QFileInfo(files.first()).path());
    return files;
}

void tellUnreadable(IKApplication *application, const QStringList &files)
{
    // One message serves for all files, with each name on a line of its own. Just the first file
    // is passed to missingReader; value(0) gives an empty string if the list is empty.
    QString message = NamedText("Unidentifiable picture format.").text();
    for (const QString &file : files)
        message += QLatin1Char('\n') + QFileInfo(file).fileName();
    message += zpt::missingReader(files.value(0));
    tellUser(application, message);
}

/// Null when the file holds none.
/// isLinked: the document keeps where the file lies instead of the picture.
Fill pictureFrom(ShapeTreeControl *drawing, const QString &path, bool isLinked = false)
{
    tv_stdptr<IKDrawingDataMgr> data;
    BlipAtomPtr atom;
    drawing->getShapeTree()->GetDrawingDataMgr(data.put());
    IKPictureStore *store = data ? data->pictureStore() : nullptr;
    // An empty Fill stands for a missing data manager, a missing store and a file that can't be
    // read or linked alike. Callers test for it with isNull().
    if (!store || FAILED(isLinked ? drawing::linkPictureFile(store, path, atom.put()) : store->createFromFile(1, path, atom.put())))
        return {};
    return pictureFill(data.get(), atom.get());
}

AbstractShape *placePicture(ShapeTreeControl *drawing, const Fill &picture, const QString &path, int index)
{
    const std::unique_ptr<KDynamicShapeFactory> factory(drawing->getShapeTree()->createDynamicShapeFactory());
    AbstractShape *shape = factory->createNormalShape(ShapeRect, false);
    ShapeVisual *visual = drawing->visualOf(shape);
    if (!visual)
        return shape;
    shape->setPicture(picture);
    shape->setLock(LockAspect, true);
    describeByFile(shape, QFileInfo(path).completeBaseName());
    const QRectF page = pageOf(drawing);
    const QSizeF size = naturalSize(picture, page.size());
    // Several are fanned out, so that each can be grabbed; at an edge they go on from the opposite one.
    constexpr double Step = 240;
    // What the page leaves beside the picture. With 4800 by 3600 left, the first picture starts at
    // (2400, 1800), which is centred, and the second at (2640, 2040). For index 8 the height gives
    // 1800 + 1920 = 3720, past the 3600 that are free, and fmod goes on from 120.
    const QSizeF room = page.size() - size;
    const bool isFull = qMax(room.width(), room.height()) < Step; // these can only hang over
    const auto along = [&](double free) {
        const double place = free / 2 + Step * index;
        // On a full page the steps would wrap almost at once and cover each other, so there the
        // places run on past the edge. If just one direction lacks room, the picture stays centred
        // in it, since fmod by zero gives no number.
        return isFull ? place : free < 1 ? free / 2 : std::fmod(place, free);
    };
    visual->setAnchorRect({ page.topLeft() + QPointF(along(room.width()), along(room.height())), size });
    return shape;
}

// Two instances serve as two commands, told apart by m_fills. Get and Exec both take their shapes
// from targets(), so the button is enabled just when Exec has something to work on.
class KCmdPictureOfShapes : public KCommandPresentation {
public:
    /// fills: any shape gets the picture as its fill. Otherwise pictures are exchanged.
    explicit KCmdPictureOfShapes(bool fills)
        : m_fills(fills)
    {
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const bool usable = !targets().isEmpty();
        item->setEnabled(usable);
        item->setVisible(m_fills || usable);
        return S_OK;
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        const QList<AbstractShape *> shapes = targets();
        const QStringList files = shapes.isEmpty() ? QStringList() : askForPictures(application, false);
        if (files.isEmpty())
            return S_FALSE;
        ShapeTreeControl *drawing = activeShapeTreeControl(this);
        // The file is read once, before the step opens, so an unreadable one leaves no step
        // behind. The same Fill then goes to all the shapes.
        const Fill picture = pictureFrom(drawing, files.first());
        if (picture.isNull()) {
            tellUnreadable(application, files);
            return S_FALSE;
        }
        KTransToolGuard step(drawing->getTransactionTool(),
            m_fills ? "Fill Effects" : "Change Picture");
        for (AbstractShape *shape : shapes)
            m_fills ? fill(shape, picture) : exchange(drawing, shape, picture, files.first());
        step.done = 1;
        return S_OK;
    }

private:
    static void fill(AbstractShape *shape, const Fill &picture)
    {
        shape->notifyModelChanging(ChangeHint::Fill);
        shape->setFill(picture);
        shape->notifyModelChanged(ChangeHint::Fill);
    }
    /// Where people had linked a file, the new one is linked.
    static void exchange(ShapeTreeControl *drawing, AbstractShape *shape, const Fill &stored, const QString &path)
    {
        // Asked before the exchange, while the old blip is still in place. A shape that is a
        // picture is judged by its picture, another by its fill.
        const bool isLinked = staysLinked((shape->isPicture() ? shape->picture() : shape->fill()).blip().blipAtom());
        const Fill linked = isLinked ? pictureFrom(drawing, path, true) : Fill();
        const Fill &picture = linked.isNull() ? stored : linked;
        // What was said of the old picture isn't true of the new one.
        describeByFile(shape, QFileInfo(path).completeBaseName());
        ShapeVisual *visual = drawing->visualOf(shape);
        shape->notifyModelChanging(ChangeHint::Fill);
        const QRectF frame = visual ? visual->getAnchorRect() : QRectF();
        // The natural size is measured on the stored picture, even when the linked one is put in.
        // The rectangle returned is applied just to pictures with a visual; shapes that are merely
        // filled keep their place.
        const QRectF place = exchangePicture(shape, picture, frame, naturalSize(stored, {}));
        if (visual && shape->isPicture() && place != frame)
            visual->setAnchorRect(place);
    }
    QList<AbstractShape *> targets()
    {
        ShapeTreeControl *drawing = activeShapeTreeControl(this);
        QList<AbstractShape *> shapes;
        if (!drawing || !drawing->canEdit())
            return shapes;
        for (AbstractShape *shape : drawing->selectedShapes()) {
            if (m_fills ? !shape->isPicture() && !shape->hasGraphicData() && !shape->isConnector()
                        : hasPicture(shape))
                shapes.append(shape);
        }
        return shapes;
    }
    const bool m_fills;
};

}

// Not zero while Exec runs, which includes the time the file box is open, so that Get shows the
// button pressed. Being static, it holds for all instances.
int KCmdInsertPicture::s_bChecked = 0;

HRESULT KCmdInsertPicture::Get(ULONG, void *, IKApplication *, ICommandItem *item)
{
    item->setEnabled(paneOf(this) && paneOf(this)->canEdit());
    item->setChecked(s_bChecked);
    return S_OK;
}

HRESULT KCmdInsertPicture::Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *arguments, IKApplication *)
{
    tv_stdptr<IKShapeRange> made;
    s_bChecked = 1;
    const HRESULT result = _DgCmdInsertPicture(arguments, paneOf(this), made.put());
    s_bChecked = 0;
    return result;
}

// Inserts the given or chosen files in one step. E_FAIL means that there is no editable drawing or
// that not one picture was made, S_FALSE that no files came or reading them didn't end with S_OK.
// S_OK means at least one picture, even if others failed. out may be null; otherwise it holds null
// after an early return and the range, possibly an empty one, after the loop.
HRESULT _DgCmdInsertPicture(IDataPump *arguments, AbstractLayerControl *target, IKShapeRange **out)
{
    if (out)
        *out = nullptr;
    ShapeTreeControl *drawing = drawingOf(target);
    if (!drawing || !drawing->canEdit())
        return E_FAIL;
    // Whoever knows the files gives them; otherwise the user is asked.
    QStringList files;
    KVariant given;
    if (arguments && SUCCEEDED(arguments->getNamedParam(u"FileNames", &given)) && given.vt == VT_BSTR)
        files = filesNamed(toQString(given.bstrVal));
    if (files.isEmpty())
        files = askForPictures(drawing->getApplication(), true);
    tv_stdptr<IKDrawingDataMgr> data;
    drawing->getShapeTree()->GetDrawingDataMgr(data.put());
    std::vector<PictureFile> pictures;
    if (files.isEmpty() || readPictureFiles(files, data ? data->pictureStore() : nullptr, &pictures) != S_OK)
        return S_FALSE;
    // Takes over what was read and stays alive until the function returns, so it spans the loop
    // that makes the fills.
    const ReadPictures known(files, std::move(pictures));

    tv_stdptr<IKShapeRange> range = zbase::adoptPtr<IKShapeRange>(zbase::KComObject<ShapeRange>::create());
    QList<AbstractShape *> made;
    QStringList unreadable;
    {
        KTransToolGuard step(drawing->getTransactionTool(), "Insert Picture");
        tv_stdptr<IKOpWorkSpace> space;
        drawing->getWorkSpace(0, 0, space.put());
        for (const QString &path : qAsConst(files)) {
            const Fill picture = pictureFrom(drawing, path);
            // made.size() counts placed pictures, not files: if the second of three can't be read,
            // the third gets index 1 and the fan has no gap.
            AbstractShape *shape = picture.isNull() ? nullptr : placePicture(drawing, picture, path, made.size());
            if (!shape) {
                unreadable.append(path);
                continue;
            }
            if (space)
                space->PictureInserted(shape);
            made.append(shape);
            range->AddShape(shape, -1, 0);
        }
        // One picture is enough to keep the step; with none, done is false.
        step.done = !made.isEmpty();
    }
    // Told after the block has closed the step, so no open change waits on the message box.
    if (!unreadable.isEmpty())
        tellUnreadable(drawing->getApplication(), unreadable);
    // The first picture replaces the old selection and the rest join it, so that in the end the
    // new ones are selected together.
    for (int i = 0; i < made.size(); ++i)
        drawing->shapeSelection()->selectModel(made[i], i ? AddToSelection : ReplaceSelection);
    // detach hands the reference to the caller, who has to release it; without out the smart
    // pointer does.
    if (out)
        *out = range.detach();
    return made.isEmpty() ? E_FAIL : S_OK;
}

void tellUser(IKApplication *application, const QString &text)
{
    if (IKShellService *shell = shellOf(application))
        shell->MessageBoxA(zbase::tv_bstr(text).get(), nullptr, 0x30);
}

// This and the getters below give out static handlers, made on the first call; callers must not
// delete them.
ICommandHandle *getCmdCreateShape()
{
    static KCmdCreateShape handler;
    return &handler;
}
ICommandHandle *getCmdCreation()
{
    static KCmdShapeCreation handler;
    return &handler;
}
ICommandHandle *getCmdInsertWordArt()
{
    static KCmdShapeInsertWordArt handler;
    return &handler;
}
ICommandHandle *getCmdSelectTool()
{
    static KCmdShapeSelectTool handler;
    return &handler;
}
ICommandHandle *getCmdChangePicture()
{
    static KCmdPictureOfShapes handler(false);
    return &handler;
}
ICommandHandle *getCmdFillPicture()
{
    static KCmdPictureOfShapes handler(true);
    return &handler;
}

const std::vector<ShapeCommand> &drawingCommands()
{
    static KCmdInsertPicture picture;
    // The table holds pointers to static handlers, so they outlast the calls that fetch them. The
    // six drawing buttons share one handler, which tells them apart by the id given to Get and
    // Exec.
    static const std::vector<ShapeCommand> all {
        { CmdInsertPictureFromFile, &picture },
        { CmdDynamicShape, getCmdCreateShape() },
        { CmdInsertLine, getCmdCreation() },
        { CmdInsertArrow, getCmdCreation() },
        { CmdInsertRectangle, getCmdCreation() },
        { CmdInsertOval, getCmdCreation() },
        { CmdInsertTextboxHorizontal, getCmdCreation() },
        { CmdInsertTextboxVertical, getCmdCreation() },
        { CmdInsertWordArt, getCmdInsertWordArt() },
    };
    return all;
}
