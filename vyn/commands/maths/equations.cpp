/*
 * Inserts equations into the text of slides and changes those that are there. A change starts from
 * an Edited, a snapshot of the selection, the equation around it and the shift between the slide's
 * text and the edited one. Commands on structure look up a row of a table, find the innermost
 * function that fits it in the parsed tree and run the row's edit; the others work on the whole
 * equation or on a range. The edit and the fitting of the box share one change. As the text may
 * then have another length, the caret is worked out anew, EnterEdit is called and the selection is
 * set, in that order.
 */
#include "vyn/commands/maths/equations.h"

#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/maths/function_edit.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/textedit/typing_rules.h"

using namespace omath;
using zbase::tv_stdptr;

namespace {

const NamedText insertStep { "Insert Equation" };
const NamedText changeStep { "Change Equation" };

/// The text that is edited, and the equation in it.
struct Edited {
    // Reads the selection once and doesn't follow later changes, so it has to be built after a box
    // has been entered. The equation may be used only if isMath is true; frame and manager may be
    // null.
    Edited()
        : control(selection::editedText())
    {
        const TxPart part = selection::editedPart();
        frame = part.text ? part.text->GetTextFrame() : nullptr;
        manager = frame ? frame->mathMgr() : nullptr;
        range = part.range;
        // If the caret is at 3 in the slide's text and at 40 in the edited one, the shift is 37,
        // and select(5, 5) puts the caret at 42.
        shift = control ? selection::rangeIn(control).start - range.start : 0;
        if (!manager || !manager->hasMath())
            return;
        const auto touched = manager->GetTopMaths(range);
        // The equation that the manager is already editing comes first, but only if the whole
        // selection lies within it.
        isMath = manager->editedMath(&equation) && range.start >= equation.start && range.end() <= equation.end();
        // Otherwise the selection must touch exactly one outermost equation and stay inside it;
        // one that spans two of them belongs to neither.
        if (!isMath && touched.size() == 1 && range.start >= touched.first().start && range.end() <= touched.first().end()) {
            equation = touched.first();
            // A bare caret at the very start counts as before the equation. For one from 10 to 20,
            // a caret at 10 is outside and one at 11 inside, while a selection from 10 to 12 is
            // inside.
            isMath = range.length || range.start > equation.start;
        }
    }
    // Takes positions in the slide's text, not in the edited one. Both control and frame must be
    // there, which callers make sure of through isMath or a test of the frame.
    void select(int start, int end)
    {
        control->getTextSelection(true)->setTextRange(start + shift, end + shift);
        if (drawing::AbstractTextframeVisual *visual = frame->textVisual())
            visual->autoFit(0);
        // The outline has a caret of its own.
        IKOMathMgr *shown = control->textFrame()->mathMgr();
        if (manager && shown && shown != manager && manager->IsEditingMath())
            shown->EnterEdit(end + shift);
        tv_stdptr<IKTextEditEx> editor;
        if (IKTextEdit *edit = control->getFilterHelper())
            edit->QueryInterface(iidOf<IKTextEditEx>(), editor.putVoid());
        // The range was set on the selection directly, so the editor has to be told that it moved.
        if (editor)
            editor->OnSelectionMoved();
    }

    drawing::TextFrameControl *control;
    drawing::AbstractTextFrame *frame; ///< of the slide, also in the outline
    IKOMathMgr *manager;
    TxBeanGCPRange range, equation;
    int shift; ///< from the slide's text to what is edited
    bool isMath = false;
};

/// An empty text box, being edited. It grows with its equation.
bool makeTextBox()
{
    drawing::ShapeTreeControl *shapes = drawingForNewObjects();
    const auto slide = selection::page();
    if (!shapes || !slide)
        return false;
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    drawing::AbstractShape *box = factory ? factory->createTextBox(drawing::ShapeRect, true, false) : nullptr;
    drawing::ShapeVisual *visual = box ? shapes->visualOf(box) : nullptr;
    if (!visual)
        return false;
    const QRectF page = shapes->getShapeTree()->getVisual(shapes->getContext())->rect();
    // The point is the top left corner, not the middle: on a page of 1000 by 600 the box reaches
    // from 500, 300 to 900, 700. It is centred by moveToMiddle once the equation has given it its
    // size.
    visual->setAnchorRect(QRectF(page.center(), QSizeF(400, 400)));
    // Without wrapping, the equation isn't broken at the first width, and the box can take the
    // width that it needs.
    box->makeTextFrame()->setTextWrap(drawing::TextWrapEnum::None);
    shapes->shapeSelection()->selectModel(box, ReplaceSelection);
    drawing::AbstractTextframeVisual *text = visual->textFrameVisual();
    if (text)
        text->enterTextEditState();
    // Only a box whose text has been entered is of use, because insert reads the edited text from
    // the selection next.
    return text != nullptr;
}

/// The only selected shape takes the equation before what it says already.
bool enterSelectedShape()
{
    drawing::AbstractShape *shape = selection::singleShape();
    IKVynView *view = shape && canAddText(shape) ? selection::view() : nullptr;
    drawing::ShapeTreeControl *shapes = view ? view->GetShownShapeTreeControl() : nullptr;
    drawing::ShapeVisual *visual = shapes ? shapes->visualOf(shape) : nullptr;
    // The text frame is made only once the shape is known to have a visual, so a shape that isn't
    // shown is left as it is.
    drawing::AbstractTextframeVisual *text = visual && shape->makeTextFrame() ? visual->textFrameVisual() : nullptr;
    if (!text)
        return false;
    text->enterTextEditState();
    if (drawing::TextFrameControl *edited = selection::editedText())
        edited->getTextSelection(true)->setTextRange(0, 0);
    // Judged by what is edited now, not by the call above. If this is false, insert goes on to
    // make a new text box.
    return selection::editedText() != nullptr;
}

/// Below the formulas that already lie there.
void moveToMiddle(drawing::AbstractShape *box)
{
    IKVynView *view = selection::view();
    drawing::ShapeTreeControl *shapes = view ? view->GetShownShapeTreeControl() : nullptr;
    drawing::ShapeVisual *visual = box && shapes ? shapes->visualOf(box) : nullptr;
    if (!visual)
        return;
    QRectF place = visual->getAnchorRect();
    place.moveCenter(shapes->getShapeTree()->getVisual(shapes->getContext())->rect().center());
    const drawing::GroupShape *page = shapes->getShapeTree();
    // One pass in the order of the children. With the box at 340 to 380 and formulas at 340 to 380
    // and 380 to 420, it moves to 380 and then to 420, which stacks formulas that were inserted
    // one after another.
    for (int i = 0; i < page->childCount(); ++i) {
        drawing::AbstractShape *other = page->childAt(i);
        // Only text boxes that are formulas are avoided; other shapes may end up underneath.
        const bool isFormula = other != box && other->isTextBox() && other->textFrame() && other->textFrame()->isMath();
        drawing::ShapeVisual *shown = isFormula ? shapes->visualOf(other) : nullptr;
        if (shown && shown->getAnchorRect().intersects(place))
            place.moveTop(shown->getAnchorRect().bottom());
    }
    visual->setAnchorRect(place);
}

// ------------------------------------------------------------------------------------------------- changes of functions

using Change = FunctionEdit;

// A row of the table. The node and argument that run gets are those found by target. Where can is
// set, it looks at the present state of the function, so that of a pair such as hiding and showing
// only the one that changes something is offered; null sets no further condition.
struct StructureCommand {
    ULONG id;
    QVector<int> types; ///< empty: any function
    HRESULT (*run)(const Change &);
    bool (*can)(const Node &) = nullptr;
};

QString word(const char *text) { return QString::fromLatin1(text); }
// A missing position counts as "bot", so the first switch writes "top".
bool isTop(const Change &c) { return c.node.structure.value("pos", word("bot")) == QLatin1String("top"); }
// Guards removal: hasMore<1> needs at least two arguments, so that one remains in the brackets.
template <int Columns> bool hasMore(const Node &node) { return int(node.arguments.size()) > Columns; }

// The rows serve three purposes: they name the commands to register, lead from an id to its edit,
// and tell target which functions fit. The edits are plain function pointers, so their lambdas
// can't capture and get what they need from the Change. The list is built on first use and lives
// on, so pointers to its rows stay valid.
const QVector<StructureCommand> &structureCommands()
{
    static const QVector<int> list { FunctionMat, FunctionEqArray };
    static const QVector<StructureCommand> all {
        { 49012, list, [](const Change &c) { return c.set("baseJc", word("center")); } },
        { 49013, list, [](const Change &c) { return c.set("baseJc", word("top")); } },
        { 49014, list, [](const Change &c) { return c.set("baseJc", word("bot")); } },
        { 49015, {}, [](const Change &c) { return c.resize(1); } },
        { 49016, {}, [](const Change &c) { return c.resize(-1); } },
        { 49017, { FunctionAcc }, [](const Change &c) { return c.keep({ 0 }); } },
        { 49018, { FunctionBar }, [](const Change &c) { return c.keep({ 0 }); } },
        { 49019, { FunctionBar }, [](const Change &c) { return c.set("pos", word(isTop(c) ? "bot" : "top")); } },
        { 49020, { FunctionBorderBox }, [](const Change &c) { return c.toggle("hideTop"); } },
        { 49021, { FunctionBorderBox }, [](const Change &c) { return c.toggle("hideBot"); } },
        { 49022, { FunctionBorderBox }, [](const Change &c) { return c.toggle("hideLeft"); } },
        { 49023, { FunctionBorderBox }, [](const Change &c) { return c.toggle("hideRight"); } },
        { 49024, { FunctionBorderBox }, [](const Change &c) { return c.toggle("strikeH"); } },
        { 49025, { FunctionBorderBox }, [](const Change &c) { return c.toggle("strikeV"); } },
        { 49026, { FunctionBorderBox }, [](const Change &c) { return c.toggle("strikeTLBR"); } },
        { 49027, { FunctionBorderBox }, [](const Change &c) { return c.toggle("strikeBLTR"); } },
        { 49028, { FunctionDelim }, [](const Change &c) {
             // A missing character reads as "(" and so counts as shown. The two results are both
             // empty, but QString() is also null, and set has to tell them apart.
             return c.set("begChr", c.node.structure.value("begChr", word("(")).isEmpty() ? QString() : word(""));
         } },
        { 49029, { FunctionDelim }, [](const Change &c) {
             return c.set("endChr", c.node.structure.value("endChr", word(")")).isEmpty() ? QString() : word(""));
         } },
        { 49030, { FunctionDelim }, [](const Change &c) { return c.insertAt(c.argument); } },
        { 49031, { FunctionDelim }, [](const Change &c) { return c.insertAt(c.argument + 1); } },
        { 49032, { FunctionDelim }, [](const Change &c) { return c.removeArgument(); }, hasMore<1> },
        { 49033, { FunctionDelim }, [](const Change &c) {
             // Lists the arguments in their order, { 0, 1, 2 } for three of them, so that the
             // contents stay when the brackets go.
             QVector<int> whole;
             for (int i = 0; i < int(c.node.arguments.size()); ++i)
                 whole.append(i);
             return c.keep(whole);
         } },
        { 49034, { FunctionDelim }, [](const Change &c) { return c.toggle("grow", true); } },
        { 49035, { FunctionDelim }, [](const Change &c) {
             // A missing value is not "match", so the first call sets "match" and the next one
             // "centered".
             return c.set("shp", word(c.node.structure.value("shp") == QLatin1String("match") ? "centered" : "match"));
         } },
        { 49036, { FunctionEqArray }, [](const Change &c) { return c.insertAt(c.argument); } },
        { 49037, { FunctionEqArray }, [](const Change &c) { return c.insertAt(c.argument + 1); } },
        { 49038, { FunctionEqArray }, [](const Change &c) { return c.removeArgument(); } },
        { 49039, { FunctionEqArray }, [](const Change &c) { return c.separate(); } },
        { 49040, { FunctionFrac }, [](const Change &c) { return c.set("type", word("skw")); } },
        { 49041, { FunctionFrac }, [](const Change &c) { return c.set("type", word("lin")); } },
        { 49042, { FunctionFrac }, [](const Change &c) { return c.set("type", word("bar")); } },
        { 49043, { FunctionFrac }, [](const Change &c) { return c.set("type", word("bar")); },
            [](const Node &n) { return n.structure.value("type") == QLatin1String("noBar"); } },
        { 49044, { FunctionFrac }, [](const Change &c) { return c.set("type", word("noBar")); },
            [](const Node &n) { return n.structure.value("type", word("bar")) == QLatin1String("bar"); } },
        { 49045, { FunctionLimLow, FunctionLimUpp }, [](const Change &c) { return c.keep({ 0 }); } },
        { 49046, { FunctionLimLow, FunctionLimUpp },
            [](const Change &c) { return c.keep({ 0, 1 }, c.node.type == FunctionLimLow ? "limUpp" : "limLow"); } },
        { 49047, { FunctionGroupChar }, [](const Change &c) { return c.keep({ 0 }); } },
        { 49048, { FunctionGroupChar }, [](const Change &c) { return c.set("pos", word(isTop(c) ? "bot" : "top")); } },
        { 49049, { FunctionMat }, [](const Change &c) { return c.insertRow(0); } },
        { 49050, { FunctionMat }, [](const Change &c) { return c.insertRow(1); } },
        { 49051, { FunctionMat }, [](const Change &c) { return c.insertColumn(0); } },
        { 49052, { FunctionMat }, [](const Change &c) { return c.insertColumn(1); } },
        { 49053, { FunctionMat }, [](const Change &c) { return c.removeRow(); } },
        { 49054, { FunctionMat }, [](const Change &c) { return c.removeColumn(); } },
        { 49055, { FunctionMat }, [](const Change &c) { return c.toggle("plcHide"); } },
        { 49056, { FunctionNary }, [](const Change &c) { return c.set("subHide", word("1")); },
            [](const Node &n) { return !n.structure.flag("subHide"); } },
        { 49057, { FunctionNary }, [](const Change &c) { return c.set("subHide", QString()); },
            [](const Node &n) { return n.structure.flag("subHide"); } },
        { 49058, { FunctionNary }, [](const Change &c) { return c.set("supHide", word("1")); },
            [](const Node &n) { return !n.structure.flag("supHide"); } },
        { 49059, { FunctionNary }, [](const Change &c) { return c.set("supHide", QString()); },
            [](const Node &n) { return n.structure.flag("supHide"); } },
        { 49060, { FunctionNary }, [](const Change &c) { return c.toggle("grow"); } },
        { 49061, { FunctionNary }, [](const Change &c) {
             // A missing value counts as not "undOvr", so the first call writes "undOvr".
             return c.set("limLoc", word(c.node.structure.value("limLoc") == QLatin1String("undOvr") ? "subSup" : "undOvr"));
         } },
        { 49062, { FunctionRad }, [](const Change &c) { return c.set("degHide", word("1")); },
            [](const Node &n) { return !n.structure.flag("degHide"); } },
        { 49063, { FunctionRad }, [](const Change &c) { return c.set("degHide", QString()); },
            [](const Node &n) { return n.structure.flag("degHide"); } },
        { 49064, { FunctionRad }, [](const Change &c) { return c.keep({ 1 }); } },
        { 49065, { FunctionScrSub, FunctionScrSubSup },
            [](const Change &c) { return c.node.type == FunctionScrSub ? c.keep({ 0 }) : c.keep({ 0, 2 }, "sSup"); } },
        { 49066, { FunctionScrSup, FunctionScrSubSup },
            [](const Change &c) { return c.node.type == FunctionScrSup ? c.keep({ 0 }) : c.keep({ 0, 1 }, "sSub"); } },
        { 49067, { FunctionScrSubSup, FunctionScrPre }, [](const Change &c) {
             // Scripts in front are held as sub, sup, base, and those behind as base, sub, sup.
             // Taking 2, 0, 1 turns the first order into the second, and 1, 2, 0 turns it back.
             return c.node.type == FunctionScrPre ? c.keep({ 2, 0, 1 }, "sSubSup") : c.keep({ 1, 2, 0 }, "sPre");
         } },
        { 49068, { FunctionScrSubSup }, [](const Change &c) { return c.toggle("alnScr"); } },
        { 49069, { FunctionScrSubSup, FunctionScrPre },
            [](const Change &c) { return c.keep({ c.node.type == FunctionScrPre ? 2 : 0 }); } },
    };
    return all;
}

/// The innermost function around the caret, or the selected one, that the command is for.
const Node *target(const Edited &edited, const List &tree, const StructureCommand &command, int &argument)
{
    const auto fits = [&](const Node &node) {
        return (command.types.isEmpty() || command.types.contains(node.type)) && (!command.can || command.can(node));
    };
    // The result points into the tree, which must therefore outlive it.
    const Place place = placeAt(tree, edited.range.start);
    // A function that the selection covers exactly goes before those around it. No argument is
    // meant then, so the first one is taken.
    for (const Node &node : place.list->nodes) {
        if (node.type < FunctionRun && edited.range.length && node.start == edited.range.start && node.end == edited.range.end()
            && fits(node)) {
            argument = 0;
            return &node;
        }
    }
    // From the inside outwards: with the caret in a fraction inside a matrix, a command for
    // matrices passes over the fraction and gets the matrix, along with the index of the cell that
    // holds the fraction.
    for (auto step = place.path.rbegin(); step != place.path.rend(); ++step) {
        if (fits(*step->first)) {
            argument = step->second;
            return step->first;
        }
    }
    return nullptr;
}

/// The box grows or shrinks within the same step, so that undoing brings back its size, too.
HRESULT fitted(const Edited &edited, HRESULT result)
{
    // Only S_OK leads to fitting; S_FALSE and errors pass through with the box left alone. Callers
    // run this inside their change, or the new size would not belong to the step.
    if (drawing::AbstractTextframeVisual *visual = result == S_OK ? edited.frame->textVisual() : nullptr)
        visual->autoFit(0);
    return result;
}

// One handler for the whole table: the id picks the row, and the row decides what fits and what is
// done.
class KVynOMathCmdHandle final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        Edited edited;
        const StructureCommand *command = find(call.id);
        if (!edited.isMath || !command)
            return E_FAIL;
        MathEditor editor(edited.frame);
        // Kept in a variable because node points into it until the edit has run.
        const List tree = edited.manager->tree(edited.equation);
        int argument = 0;
        const Node *node = target(edited, tree, *command, argument);
        if (!node)
            return S_FALSE;
        // Noted before the edit, because afterwards the positions in the old tree no longer hold.
        const int start = node->start, length = edited.frame->textstream()->GetLength();
        const int type = node->type;
        const Change change { editor, *node, argument };
        const HRESULT hr = call.change(changeStep, [&] { return fitted(edited, command->run(change)); });
        // An equal length is taken as a change of properties only, such as a hidden border, after
        // which the old positions still hold.
        const bool isSameText = edited.frame->textstream()->GetLength() == length;
        // Even then the old place may no longer be visible, such as a limit that has just been
        // hidden. If visiblePlace gives another one, the selection shrinks to a caret there;
        // otherwise its end is kept.
        const int caret = isSameText ? editor.visiblePlace(edited.range.start) : placeIn(edited, start, type, change.argument);
        // Comes before select, which passes the editing on to the outline's own manager only while
        // this one is editing.
        edited.manager->EnterEdit(caret);
        edited.select(caret, isSameText && caret == edited.range.start ? edited.range.end() : caret);
        return hr;
    }
    /// In that argument of the function at the position; before what has taken its place.
    static int placeIn(const Edited &edited, int start, int type, int argument)
    {
        // Parses the changed text anew and looks for a function of the same type at the same
        // start. If it is gone, or the index is too high, such as 2 with only two arguments left,
        // the caret goes to the start.
        TxBeanGCPRange equation;
        if (!edited.manager->mathRangeAt(start, &equation))
            return start;
        const List tree = edited.manager->tree(equation);
        for (const Node &node : placeAt(tree, start).list->nodes) {
            if (node.start == start && node.type == type && argument >= 0 && argument < int(node.arguments.size()))
                return node.arguments[size_t(argument)].start;
        }
        return start;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const Edited edited;
        const StructureCommand *command = find(call.id);
        int argument = 0;
        // The same search as in run, so a command shows only where run would find a function to
        // change.
        const bool can = edited.isMath && command && target(edited, edited.manager->tree(edited.equation), *command, argument);
        item.setEnabled(can);
        item.setVisible(can);
    }
    static const StructureCommand *find(ULONG id)
    {
        for (const StructureCommand &command : structureCommands()) {
            if (command.id == id)
                return &command;
        }
        return nullptr;
    }
};

// Three kinds of commands: insertions and options return early and need no equation around the
// caret; the rest change the one that is edited and fail without it.
class KCommand_InsertEquation final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const int character = call.number(StateValue, 0);
        switch (call.id) {
        case CmdEquationInsertNew: return equations::insert(QString());
        case CmdEquationInsertSymbol:
        case CmdEquationInsertEquation:
        case CmdEquationInsertGallery:
            // A character above 0 goes before the text of the call. It is read as UCS-4, so
            // 0x1D465, which lies beyond 0xFFFF, correctly becomes two units of the string.
            return equations::insert(character > 0 ? QString::fromUcs4(reinterpret_cast<const uint *>(&character), 1) : call.text());
        case CmdEquationOptions:
        case CmdEquationMathOptionsPopup: return runDialog(equations::OptionsDialog, nullptr) ? S_OK : E_FAIL;
        }
        Edited edited;
        if (!edited.isMath)
            return E_FAIL;
        AbstractTextStream *text = edited.frame->textstream();
        const int length = text->GetLength();
        const HRESULT hr = call.change(changeStep, [&] { return fitted(edited, change(call.id, edited)); });
        // The edit lies within the equation, so its end moves by the difference in length: with an
        // end at 20 and a text growing from 50 to 56, the caret goes to 26. At equal length it
        // stays at the end of the selection.
        const int caret = text->GetLength() == length ? edited.range.end() : edited.equation.end() + text->GetLength() - length;
        edited.manager->EnterEdit(caret);
        edited.select(caret, caret);
        return hr;
    }
    // Runs inside the caller's change and leaves fitting and the caret to it. An id that isn't
    // listed gives E_INVALIDARG.
    static HRESULT change(ULONG id, Edited &edited)
    {
        MathEditor editor(edited.frame);
        switch (id) {
        case CmdEquationProfessional:
        case CmdEquationProfessionalPopup: return editor.BuildUp(edited.equation);
        case CmdEquationLinearFormat:
        case CmdEquationLinearPopup: return editor.Linearize(edited.equation);
        case CmdEquationNormalText:
        case CmdEquationInsertManualBreakPopup:
        case CmdEquationAlignAtThisCharPopup: {
            // Without a selection, normal text applies to the whole equation, but breaks and
            // alignment to the one character behind the caret: at 7 the range is { 7, 1 }.
            TxBeanGCPRange range = edited.range.length ? edited.range : id == CmdEquationNormalText ? edited.equation
                                                                                    : TxBeanGCPRange { edited.range.end(), 1 };
            const uint32_t property = id == CmdEquationNormalText ? Chp::MathNormal : Chp::MathBreak;
            const Fragment now = editor.read(range);
            // The first piece speaks for the whole range, and a missing property counts as 0. A
            // mixed range is therefore made uniform, with the opposite of how it begins.
            const ZVALUE old = now.isEmpty() || !now.first().format.has(property) ? 0 : now.first().format.value(property);
            zav::KPropertyBagRef bag(getDefaultTextPropTable());
            // Flips one bit and keeps the others, as break and alignment share a property: from 2,
            // aligning gives 3, and aligning again gives 2.
            bag.set(property, old ^ (id == CmdEquationInsertManualBreakPopup ? 2 : 1));
            return edited.frame->textstream()->SetTextProp(range, bag.get(), TxMerge, 0, 0, nullptr);
        }
        case CmdEquationLeftAlignPopup: return editor.setPlace(edited.equation, DisplayLeft);
        case CmdEquationRightAlignPopup: return editor.setPlace(edited.equation, DisplayRight);
        case CmdEquationHCenterAlignPopup: return editor.setPlace(edited.equation, DisplayCenter);
        case CmdEquationCenteredAsGroupAlignPopup: return editor.setPlace(edited.equation, DisplayCenterGroup);
        default: return E_INVALIDARG;
        }
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const bool isInsertion = call.id == CmdEquationInsertSymbol || call.id == CmdEquationInsertEquation || call.id == CmdEquationInsertGallery;
        // Insertions and options need a place for an equation, and a new equation also that none
        // is being edited; the remaining commands need one that is.
        const bool can = isInsertion || call.id == CmdEquationOptions ? equations::canInsert()
            : call.id == CmdEquationInsertNew                         ? equations::canInsert() && !equations::isEditing()
                                                                 : equations::isEditing();
        item.setEnabled(can);
        // Menus list what can be done, the ribbon all there is.
        item.setVisible(can || call.id < CmdEquationProfessionalPopup || isInsertion || call.id == CmdEquationInsertNew);
    }
};

}

bool equations::canInsert()
{
    if (!selection::view() || !selection::mayChange())
        return false;
    // While text is edited, its frame alone decides; the tests of slide and pane below matter only
    // without a caret.
    if (const drawing::TextFrameControl *edited = selection::editedText())
        return takesEquations(edited->textFrame());
    // Of a table it is open which cell is meant.
    return selection::slide() && selection::activePaneKind() != SorterView && tables::selected().empty();
}

// Reads the selection afresh on each call, so the answer holds only until the selection changes.
bool equations::isEditing() { return Edited().isMath; }

// The equation goes into the edited text, else into the selected shape, else into a new box.
// Making and moving that box lies in the same change as the equation, so one undo takes back both.
HRESULT equations::insert(const QString &line)
{
    if (!canInsert())
        return E_FAIL;
    return selection::change(insertStep, [&] {
        // The order matters, because enterSelectedShape starts editing as it answers. It is tried
        // only if no text is edited yet, and a new box only if it fails.
        const bool isNewBox = !selection::editedText() && !enterSelectedShape();
        if (isNewBox && !makeTextBox())
            return E_FAIL;
        // Built only now, because it reads the edited text once, and that may have been entered
        // just above.
        Edited edited;
        if (!edited.frame || !edited.frame->ensureTextStream())
            return E_FAIL;
        // A copy for insert to work on; what it holds afterwards is where the selection goes.
        TxBeanGCPRange range = edited.range;
        const HRESULT hr = fitted(edited, MathEditor(edited.frame).insert(range, line));
        edited.select(range.start, range.end());
        if (isNewBox) {
            // Waits until the equation is in and the box is fitted, because centring needs the
            // final size.
            moveToMiddle(edited.frame->hostShape());
            edited.select(range.start, range.end()); // the caret goes along
        }
        // Another kind of helper gives null here, and the note is left out.
        if (auto *editor = dynamic_cast<KVynTxFilterHelper *>(edited.control->getFilterHelper()))
            editor->noteMath();
        return hr;
    });
}

// The table is the list of commands, so a new row is registered without a change here. It is built
// within structureCommands, which makes it ready at this point of static initialization.
static KVynOMathCmdHandle structure(structureCommands(), NeedsChange);
static KCommand_InsertEquation equation({ "EquationOptions", "EquationProfessional", "EquationLinearFormat", "EquationNormalText", "EquationProfessionalPopup", "EquationLinearPopup", "EquationInsertManualBreakPopup", "EquationAlignAtThisCharPopup", "EquationLeftAlignPopup", "EquationRightAlignPopup", "EquationHCenterAlignPopup", "EquationCenteredAsGroupAlignPopup", "EquationInsertNew", "EquationInsertSymbol", "EquationInsertEquation", "EquationInsertGallery", "EquationMathOptionsPopup" }, NeedsChange);
