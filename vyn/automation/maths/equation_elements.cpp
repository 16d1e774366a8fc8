// Fractions, roots and the other kinds of functions: each row of a class is a member.
#include "vyn/automation/maths/equation_target.h"

#include "core/text/text_selection.h"

#include <iterator>

namespace apimaths {

namespace {

// Exposes the functions of an equation, such as fractions, roots, brackets and matrices, to
// scripts as objects that hold a stretch of text rather than a node. A getter looks the function
// up afresh and reads its structure or an argument's range; a change goes through edit, which
// hands a FunctionEdit to a lambda. The macros turn the rows of a class into overrides built on
// read, write, argument, keep or turn. Matrices add collections and single lines that count
// through one flat list of arguments. createElement picks the class by type number, so its table
// and the one in objectName must follow the same numbering.
template <class Face, int Type> class Element : public KApiOMathObject<Face> {
protected:
    // The type is compared on each lookup, because the text may by now hold another function, or
    // none, than when this object was made.
    bool findOwn(Found &found) const { return find(this->m_text, found) && found.node && found.node->type == Type; }
    // The node handed on is the one that change has just found, so callers must not bring a node
    // from an earlier lookup. The FunctionEdit points at argument 0; matrix lines build their own
    // for the cell they mean.
    template <class Edit> HRESULT edit(const char *method, Edit &&edit)
    {
        // Static because change receives a bare pointer into this string, which therefore has to
        // outlive the call. For FunctionFrac it reads KApiOMathFrac.
        static const std::string name = "KApiOMath" + std::string(objectName());
        return this->change({ name.c_str(), method }, [&](MathEditor &editor, const Found &found) {
            return found.node && found.node->type == Type ? edit(FunctionEdit { editor, *found.node, 0 }) : E_FAIL;
        });
    }
    static const char *objectName()
    {
        // Indexed by Type, so each name must stand at the number of its function type. A new type
        // needs an entry here as well as in the makers of createElement.
        static constexpr const char *names[] = { "", "Acc", "Bar", "Box", "BorderBox", "Delim", "EqArray", "Frac", "Func",
            "GroupChar", "LimLow", "LimUpp", "Mat", "Nary", "Phantom", "ScrPre", "Rad", "ScrSub", "ScrSubSup", "ScrSup" };
        return names[Type];
    }

    /// read: T (const Structure &)
    template <class T, class Read> HRESULT read(T *result, Read &&read)
    {
        Found found;
        // The order is the same in the other getters: a null result gives E_INVALIDARG before any
        // lookup, a function that is gone or of another type gives E_FAIL, and the result is
        // written only on success.
        if (!result)
            return E_INVALIDARG;
        if (!findOwn(found))
            return E_FAIL;
        *result = read(found.node->structure);
        return S_OK;
    }
    // Properties are stored as text, so flags, numbers and characters are turned into strings
    // before they come here.
    HRESULT write(const char *method, const char *property, const QString &value)
    {
        return edit(method, [&](const FunctionEdit &change) { return change.set(property, value); });
    }
    // The index is 0-based. A function with fewer arguments gives E_FAIL instead of a read past
    // the list.
    HRESULT argument(size_t index, ZavOMath **result)
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!findOwn(found) || index >= found.node->arguments.size())
            return E_FAIL;
        // The list has a start and an end, while the text target wants a start and a length: a
        // list from 12 to 15 becomes { 12, 3 }.
        const List &list = found.node->arguments[index];
        return createApiOMath(this, this->m_text, { list.start, list.end - list.start }, result);
    }
    // The arguments are positions in the present function, listed in the order in which they are
    // wanted. The element stays empty when no other function is to take them over.
    HRESULT keep(const char *method, const QVector<int> &arguments, const char *element = "")
    {
        return edit(method, [&](const FunctionEdit &change) { return change.keep(arguments, element); });
    }
    // Replaces the function by another kind that takes over the listed arguments, then finds the
    // new one by its place in the text. This object is tied to its own Type, so a caller goes on
    // with the returned function.
    HRESULT turn(const char *method, const QVector<int> &arguments, const char *element, ZavOMathFunction **result)
    {
        // Taken before the edit, since the edit rewrites the text that m_text covers and the start
        // is what the new function is found by afterwards.
        const int start = this->m_text.isAlive() ? this->m_text.start() : 0;
        const HRESULT hr = keep(method, arguments, element);
        if (!result) // who doesn't want the new function may leave it
            return hr;
        Found found;
        // An empty range at the old start is enough to find the function that now begins there.
        // After a failed edit the target stays empty and is not looked up.
        const TextTarget place = SUCCEEDED(hr) ? TextTarget({ this->m_text.first().part({ start, 0 }) }) : TextTarget();
        if (FAILED(hr) || !find(place, found) || !found.node)
            return FAILED(hr) ? hr : E_FAIL;
        // The new object covers the whole of the found node, not the empty range used for the
        // lookup.
        return createApiOMathFunction(this, this->m_text, { found.node->start, found.node->end - found.node->start }, result);
    }
};

// An unknown or missing word gives 0, so the first word of each table has to be the usual one.
// With kFractions, "skw" gives 1 and an absent type gives 0, the same as "bar".
int wordIndex(const QString &word, const char *const *words, int count)
{
    for (int i = 0; i < count; ++i) {
        if (word == QLatin1String(words[i]))
            return i;
    }
    return 0;
}

// The position in these tables is the number that scripts read and write, so reordering one
// changes the meaning of existing scripts. put_Type(3) stores "noBar", for example.
constexpr const char *kFractions[] = { "bar", "skw", "lin", "noBar" };
constexpr const char *kShapes[] = { "centered", "match" };
constexpr const char *kSides[] = { "center", "top", "bot" };
constexpr const char *kColumnSides[] = { "center", "left", "right" };

// The index is the argument's position in the node, which differs between classes: the base E is 0
// in most of them but 1 in a root and 2 in an n-ary.
#define ARGUMENT(Name, index)                                                                                          \
    HRESULT get_##Name(ZavOMath **result) override { return this->argument(index, result); }
// The usual value is what a getter reports when the property is absent. A setter takes exactly -1,
// the COM value for true, as on; any other number stores "0".
#define FLAG(Name, property, usual)                                                                                    \
    HRESULT get_##Name(VARIANT_BOOL *result) override                                                                  \
    {                                                                                                                  \
        return this->read(result, [](const Structure &s) { return VARIANT_BOOL(s.flag(property, usual) ? -1 : 0); });  \
    }                                                                                                                  \
    HRESULT put_##Name(VARIANT_BOOL value) override                                                                    \
    {                                                                                                                  \
        return this->write("put_" #Name, property, value == -1 ? QStringLiteral("1") : QStringLiteral("0"));           \
    }
/// A flag that files write as one of two words.
#define SIDE(Name, property, on, off, usual)                                                                           \
    HRESULT get_##Name(VARIANT_BOOL *result) override                                                                  \
    {                                                                                                                  \
        return this->read(result, [](const Structure &s) {                                                             \
            return VARIANT_BOOL(s.value(property, QStringLiteral(usual)) == QLatin1String(on) ? -1 : 0);               \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT put_##Name(VARIANT_BOOL value) override                                                                    \
    {                                                                                                                  \
        return this->write("put_" #Name, property, value == -1 ? QStringLiteral(on) : QStringLiteral(off));            \
    }
// Three cases are kept apart when reading: an absent property gives the usual character, an empty
// one gives 0, and otherwise the first UTF-16 unit counts. Writing 0 stores the empty text, so it
// reads back as 0 and not as the usual character.
#define CHARACTER(Name, property, usual)                                                                               \
    HRESULT get_##Name(int16_t *result) override                                                                       \
    {                                                                                                                  \
        return this->read(result, [](const Structure &s) {                                                             \
            const QString text = s.value(property, QString(QChar(usual)));                                             \
            return int16_t(text.isEmpty() ? 0 : text[0].unicode());                                                    \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT put_##Name(int16_t value) override                                                                         \
    {                                                                                                                  \
        return this->write("put_" #Name, property, value ? QString(QChar(ushort(value))) : QStringLiteral(""));        \
    }
// The range is checked before the table is indexed, so a number without a word gives E_INVALIDARG
// and leaves the equation alone. The words must be a real array, since std::size does not accept a
// pointer.
#define WORD(Name, property, words)                                                                                    \
    HRESULT get_##Name(int32_t *result) override                                                                       \
    {                                                                                                                  \
        return this->read(                                                                                             \
            result, [](const Structure &s) { return wordIndex(s.value(property), words, int(std::size(words))); });    \
    }                                                                                                                  \
    HRESULT put_##Name(int32_t value) override                                                                         \
    {                                                                                                                  \
        if (value < 0 || value >= int(std::size(words)))                                                               \
            return E_INVALIDARG;                                                                                       \
        return this->write("put_" #Name, property, QLatin1String(words[value]));                                       \
    }
// Stored as decimal text without a range check, so any limits have to be applied elsewhere.
#define NUMBER(Name, property)                                                                                         \
    HRESULT get_##Name(int32_t *result) override                                                                       \
    {                                                                                                                  \
        return this->read(result, [](const Structure &s) { return s.number(property); });                              \
    }                                                                                                                  \
    HRESULT put_##Name(int32_t value) override { return this->write("put_" #Name, property, QString::number(value)); }
// Variable arguments let the list of positions pass through the macro with its commas. The name
// serves both as the method and as the text given to change.
#define KEEP(Name, ...)                                                                                                \
    HRESULT Name() override { return this->keep(#Name, { __VA_ARGS__ }); }
// The order of the positions matters: it is the order of the arguments in the new function.
#define TURN(Name, element, ...)                                                                                       \
    HRESULT Name(ZavOMathFunction **result) override { return this->turn(#Name, { __VA_ARGS__ }, element, result); }

class KVynApiMathAcc : public Element<ZavOMathAcc, FunctionAcc> {
public:
    ARGUMENT(E, 0)
    CHARACTER(Char, "chr", 0x302)
    KEEP(RemoveChar, 0)
};

// A missing "pos" counts as "bot", so BarTop then reads 0; put_BarTop with -1 stores "top".
class KVynApiMathBar : public Element<ZavOMathBar, FunctionBar> {
public:
    ARGUMENT(E, 0)
    SIDE(BarTop, "pos", "top", "bot", "bot")
    KEEP(RemoveBar, 0)
};

class KVynApiMathBox : public Element<ZavOMathBox, FunctionBox> {
public:
    ARGUMENT(E, 0)
    FLAG(OpEmu, "opEmu", false)
    FLAG(NoBreak, "noBreak", false)
    FLAG(Diff, "diff", false)
    KEEP(RemoveBox, 0)
};

class KVynApiMathBorderBox : public Element<ZavOMathBorderBox, FunctionBorderBox> {
public:
    ARGUMENT(E, 0)
    FLAG(HideTop, "hideTop", false)
    FLAG(HideBot, "hideBot", false)
    FLAG(HideLeft, "hideLeft", false)
    FLAG(HideRight, "hideRight", false)
    FLAG(StrikeH, "strikeH", false)
    FLAG(StrikeV, "strikeV", false)
    FLAG(StrikeBLTR, "strikeBLTR", false)
    FLAG(StrikeTLBR, "strikeTLBR", false)
    KEEP(RemoveBorderBox, 0)
};

class KVynApiMathDelim : public Element<ZavOMathDelim, FunctionDelim> {
public:
    HRESULT get_E(ZavOMathArgs **result) override
    {
        Found found;
        // The numbers are step, first argument and count, as in MatrixLine: step 1 from 0 covers
        // every argument, however many the brackets hold.
        return !result ? E_INVALIDARG
            : findOwn(found) ? createApiOMathArgs(this, m_text, 1, 0, int(found.node->arguments.size()), result)
                             : E_FAIL;
    }
    // The usual characters stand in only for absent properties. A bracket that was taken away on
    // purpose is stored as empty text, which these getters report as 0.
    CHARACTER(BegChar, "begChr", '(')
    CHARACTER(SepChar, "sepChr", '|')
    CHARACTER(EndChar, "endChr", ')')
    FLAG(Grow, "grow", true)
    WORD(Shape, "shp", kShapes)
    HRESULT get_NoLeftChar(VARIANT_BOOL *result) override { return isMissing("begChr", result); }
    HRESULT put_NoLeftChar(VARIANT_BOOL value) override { return setMissing("put_NoLeftChar", "begChr", value); }
    HRESULT get_NoRightChar(VARIANT_BOOL *result) override { return isMissing("endChr", result); }
    HRESULT put_NoRightChar(VARIANT_BOOL value) override { return setMissing("put_NoRightChar", "endChr", value); }
    HRESULT RemoveEnclosingCharsAndSeps() override
    {
        // The number of arguments varies here, so keepAll is used where KEEP would need fixed
        // positions.
        return edit("RemoveEnclosingCharsAndSeps", [](const FunctionEdit &change) { return change.keepAll(); });
    }

private:
    HRESULT isMissing(const char *side, VARIANT_BOOL *result)
    {
        // Absent and empty differ: without the property the usual bracket is shown, so only a
        // property that is present and empty counts as missing.
        return read(result, [side](const Structure &s) { return VARIANT_BOOL(s.has(side) && s.value(side).isEmpty() ? -1 : 0); });
    }
    /// A bracket that comes back fits the one on the other side.
    HRESULT setMissing(const char *method, const char *side, VARIANT_BOOL value)
    {
        return edit(method, [&](const FunctionEdit &change) {
            // The two strings are paired by position, so a new bracket has to go to the same place
            // in both.
            static const QString open = QStringLiteral("([{⟨⌊⌈⟦"), close = QStringLiteral(")]}⟩⌋⌉⟧");
            const bool isLeft = QLatin1String(side) == QLatin1String("begChr");
            // An absent property on the other side stands for the usual bracket, so that one is
            // matched in its place.
            const QString other = change.node.structure.value(isLeft ? "endChr" : "begChr", isLeft ? QStringLiteral(")") : QStringLiteral("("));
            // With "]" at the end, the place in close is 1 and the partner at 1 in open is "[". An
            // empty or unlisted character gives -1, which becomes 0 below, so a round bracket is
            // used.
            const int at = other.isEmpty() ? -1 : (isLeft ? close : open).indexOf(other);
            const QChar partner = (isLeft ? open : close).at(std::max(0, at));
            return change.set(side, value == -1 ? QStringLiteral("") : QString(partner));
        });
    }
};

class KVynApiMathEqArray : public Element<ZavOMathEqArray, FunctionEqArray> {
public:
    HRESULT get_Args(ZavOMathArgs **result) override
    {
        Found found;
        return !result ? E_INVALIDARG
            : findOwn(found) ? createApiOMathArgs(this, m_text, 1, 0, int(found.node->arguments.size()), result)
                             : E_FAIL;
    }
    FLAG(MaxDist, "maxDist", false)
    FLAG(ObjDist, "objDist", false)
    WORD(Align, "baseJc", kSides)
    NUMBER(RowSpacingRule, "rSpRule")
    NUMBER(RowSpacing, "rSp")
    HRESULT BreakIntoSepEquations() override
    {
        // The rows are to stand as equations of their own, so this goes through separate rather
        // than keepAll.
        return edit("BreakIntoSepEquations", [](const FunctionEdit &change) { return change.separate(); });
    }
};

class KVynApiMathFrac : public Element<ZavOMathFrac, FunctionFrac> {
public:
    ARGUMENT(Num, 0)
    ARGUMENT(Den, 1)
    WORD(Type, "type", kFractions)
};

class KVynApiMathFunc : public Element<ZavOMathFunc, FunctionFunc> {
public:
    ARGUMENT(FName, 0)
    ARGUMENT(E, 1)
};

// The two sides have different usual values: with neither property present, CharTop reads 0 and
// AlignTop reads -1.
class KVynApiMathGroupChar : public Element<ZavOMathGroupChar, FunctionGroupChar> {
public:
    ARGUMENT(E, 0)
    CHARACTER(Char, "chr", 0x23DF)
    SIDE(CharTop, "pos", "top", "bot", "bot")
    SIDE(AlignTop, "vertJc", "top", "bot", "top")
    KEEP(RemoveGroupChar, 0)
};

// Lower and upper limits hold the same arguments in the same order, so turning one into the other
// changes the element and keeps 0, 1 as they are.
class KVynApiMathLimLow : public Element<ZavOMathLimLow, FunctionLimLow> {
public:
    ARGUMENT(E, 0)
    ARGUMENT(Lim, 1)
    TURN(ToLimUpp, "limUpp", 0, 1)
    KEEP(RemoveLim, 0)
};

class KVynApiMathLimUpp : public Element<ZavOMathLimUpp, FunctionLimUpp> {
public:
    ARGUMENT(E, 0)
    ARGUMENT(Lim, 1)
    TURN(ToLimLow, "limLow", 0, 1)
    KEEP(RemoveLim, 0)
};

// Hiding a limit only sets a flag. The fixed positions rely on Sub and Sup keeping their places in
// the list, so that E remains argument 2.
class KVynApiMathNary : public Element<ZavOMathNary, FunctionNary> {
public:
    ARGUMENT(Sub, 0)
    ARGUMENT(Sup, 1)
    ARGUMENT(E, 2)
    CHARACTER(Char, "chr", 0x222B)
    FLAG(Grow, "grow", false)
    SIDE(SubSupLim, "limLoc", "undOvr", "subSup", "subSup")
    FLAG(HideSub, "subHide", false)
    FLAG(HideSup, "supHide", false)
};

// Here the order is Sub, Sup, E, while KVynApiMathScrSubSup has E, Sub, Sup. ToScrSubSup therefore
// passes 2, 0, 1, and ToScrPre over there passes 1, 2, 0 to undo it.
class KVynApiMathScrPre : public Element<ZavOMathScrPre, FunctionScrPre> {
public:
    ARGUMENT(Sub, 0)
    ARGUMENT(Sup, 1)
    ARGUMENT(E, 2)
    TURN(ToScrSubSup, "sSubSup", 2, 0, 1)
    KEEP(RemoveScrips, 2)
};

class KVynApiMathRad : public Element<ZavOMathRad, FunctionRad> {
public:
    ARGUMENT(Deg, 0)
    ARGUMENT(E, 1)
    HRESULT get_HideDeg(VARIANT_BOOL *result) override
    {
        // Written out instead of using FLAG, because that macro would also define the setter,
        // which has extra work to do here.
        return read(result, [](const Structure &s) { return VARIANT_BOOL(s.flag("degHide") ? -1 : 0); });
    }
    HRESULT put_HideDeg(VARIANT_BOOL value) override
    {
        return edit("put_HideDeg", [&](const FunctionEdit &change) {
            const HRESULT hr = change.set("degHide", QLatin1String(value == -1 ? "1" : "0"));
            // With no shown selection the caret is -1, which makes place equal to caret below, so
            // the null selection is never used.
            drawing::TextSelection *selection = shownSelection(m_text.frame());
            const int caret = selection ? selection->getInsertion() : -1;
            // Asked after the property is set, because hiding the degree can leave the caret in
            // text that is no longer visible. If the change failed, the caret stays where it was.
            const int place = SUCCEEDED(hr) && caret >= 0 ? change.editor.visiblePlace(caret) : caret;
            if (place != caret) {
                // The selection moves first and editing is then entered at the same place, so both
                // agree on the caret.
                selection->setTextRange(place, place);
                change.editor.manager()->EnterEdit(place);
            }
            return hr;
        });
    }
    KEEP(RemoveRad, 1)
};

class KVynApiMathScrSub : public Element<ZavOMathScrSub, FunctionScrSub> {
public:
    ARGUMENT(E, 0)
    ARGUMENT(Sub, 1)
    KEEP(RemoveSub, 0)
};

// Removing one script leaves a function of another kind, so these are turns and not keeps:
// RemoveSub keeps E and Sup (0, 2) as "sSup", RemoveSup keeps E and Sub (0, 1) as "sSub".
class KVynApiMathScrSubSup : public Element<ZavOMathScrSubSup, FunctionScrSubSup> {
public:
    ARGUMENT(E, 0)
    ARGUMENT(Sub, 1)
    ARGUMENT(Sup, 2)
    FLAG(AlignScripts, "alnScr", false)
    TURN(RemoveSub, "sSup", 0, 2)
    TURN(RemoveSup, "sSub", 0, 1)
    TURN(ToScrPre, "sPre", 1, 2, 0)
};

class KVynApiMathScrSup : public Element<ZavOMathScrSup, FunctionScrSup> {
public:
    ARGUMENT(E, 0)
    ARGUMENT(Sup, 1)
    KEEP(RemoveSup, 0)
};

// ------------------------------------------------------------------------------------------------------------- matrices

/// The 0-based place that a script names from 1.
bool placeOf(const VARIANT *before, int &place)
{
    const VariantArg argument(before);
    if (!argument.isNumber())
        return false;
    // 3 becomes 2, while 0 and negative numbers become 0, the first place. The upper end is left
    // to Add, which knows the count.
    place = std::max(0, int(argument.toLong()) - 1);
    return true;
}

// Cells lie row by row in one list, so the rows are the cells divided by the columns, rounded up:
// 7 cells in 3 columns give (7 + 2) / 3 = 3. The column count is the divisor and must not be 0.
template <bool Rows> int countOf(const Node &matrix)
{
    return Rows ? (int(matrix.arguments.size()) + matrix.columns() - 1) / matrix.columns() : matrix.columns();
}

// Rows and columns share this code, and the Rows flag picks the counting and the edit. It is no
// Element, so each lookup here checks for FunctionMat itself.
template <class Face, class Item, bool Rows> class MatrixLines : public KApiOMathObject<Face, KMadeItems<Face>> {
public:
    HRESULT get_Count(int32_t *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(this->m_text, found) || !found.node || found.node->type != FunctionMat)
            return E_FAIL;
        *result = countOf<Rows>(*found.node);
        return S_OK;
    }
    // The underscore is needed because Item is already the name of a template parameter; the
    // classes below supply the real override. Indices run from 1 to the count.
    HRESULT Item_(int32_t index, Item **result)
    {
        int32_t count = 0;
        const HRESULT hr = result ? get_Count(&count) : E_INVALIDARG;
        return FAILED(hr) ? hr : index < 1 || index > count ? E_INVALIDARG : make(index, result);
    }
    // Inserts before the named line, or after the last one when the number lies beyond it.
    HRESULT Add(const VARIANT *before, Item **result) override
    {
        int place = 0;
        if (!placeOf(before, place))
            return E_INVALIDARG;
        int index = 0;
        const HRESULT hr = this->change({ Rows ? "KApiOMathMatRows" : "KApiOMathMatCols", "Add" }, [&](MathEditor &editor, const Found &found) -> HRESULT {
            if (!found.node || found.node->type != FunctionMat)
                return E_FAIL;
            const int count = countOf<Rows>(*found.node);
            const bool isLast = place >= count;
            index = std::min(place, count) + 1;
            const int line = isLast ? count - 1 : place;
            // The position is a cell in the flat list: the first cell of the row, or the cell of
            // the first row that lies in the column.
            const FunctionEdit edit { editor, *found.node, Rows ? line * found.node->columns() : line };
            return Rows ? edit.insertRow(isLast) : edit.insertColumn(isLast);
        });
        // The index is set inside the lambda, so it is valid only once change has succeeded. A
        // caller who passes no result still gets the new line in the matrix.
        return FAILED(hr) || !result ? hr : make(index, result);
    }

protected:
    // Counts from 0, unlike Item_ and make, hence the added 1.
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        Item *item = nullptr;
        const HRESULT hr = make(index + 1, &item);
        *out = item;
        return hr;
    }
    // The type of the out pointer picks the overload. The parent passed on is the collection's own
    // parent, the matrix, so a line does not hang under the collection.
    HRESULT make(int index, ZavOMathMatRow **out) { return createApiOMathMatRow(this->GetParent(), this->m_text, index, out); }
    HRESULT make(int index, ZavOMathMatCol **out) { return createApiOMathMatCol(this->GetParent(), this->m_text, index, out); }
};

class KVynApiMathMatRows : public MatrixLines<ZavOMathMatRows, ZavOMathMatRow, true> {
public:
    HRESULT Item(int32_t index, ZavOMathMatRow **result) override { return Item_(index, result); }
};
class KVynApiMathMatCols : public MatrixLines<ZavOMathMatCols, ZavOMathMatCol, false> {
public:
    HRESULT Item(int32_t index, ZavOMathMatCol **result) override { return Item_(index, result); }
};

class KVynApiMathMat : public Element<ZavOMathMat, FunctionMat> {
public:
    HRESULT get_Rows(ZavOMathMatRows **result) override { return lines<KVynApiMathMatRows>(result); }
    HRESULT get_Cols(ZavOMathMatCols **result) override { return lines<KVynApiMathMatCols>(result); }
    WORD(Align, "baseJc", kSides)
    FLAG(PlcHoldHidden, "plcHide", false)
    NUMBER(RowSpacingRule, "rSpRule")
    NUMBER(RowSpacing, "rSp")
    NUMBER(ColSpacing, "cSp")
    NUMBER(ColGapRule, "cGpRule")
    NUMBER(ColGap, "cGp")

private:
    template <class Lines, class Face> HRESULT lines(Face **result)
    {
        Found found;
        // The matrix is checked before a collection is handed out, but the collection gets only
        // the text and looks the matrix up again on each call.
        return !result ? E_INVALIDARG : findOwn(found) ? create<Lines>(this, m_text, m_text.first().where(), result) : E_FAIL;
    }
};

// The text is that of the whole matrix, and only the index tells which line is meant. The index
// does not follow changes: once a line before it is inserted or removed, the same object refers to
// whichever line now has that number.
template <class Face, bool Rows> class MatrixLine : public Element<Face, FunctionMat> {
public:
    void setIndex(int index) { m_index = index; }
    HRESULT get_Args(ZavOMathArgs **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!this->findOwn(found))
            return E_FAIL;
        const int columns = found.node->columns(), line = std::max(0, m_index - 1);
        // In a matrix of 2 rows and 3 columns, row 2 takes step 1 from 3 with count 3, cells 3, 4
        // and 5. Column 2 takes step 3 from 1 with count 2, cells 1 and 4.
        return Rows ? createApiOMathArgs(this, this->m_text, 1, line * columns, columns, result)
                    : createApiOMathArgs(this, this->m_text, columns, line, countOf<true>(*found.node), result);
    }
    HRESULT Delete() override
    {
        return this->edit("Delete", [&](const FunctionEdit &change) -> HRESULT {
            const int line = std::max(0, m_index - 1);
            // The matrix may have shrunk since this object was made, so a line that no longer
            // exists gives E_FAIL.
            if (line >= countOf<Rows>(change.node))
                return E_FAIL;
            // The edit passed in points at argument 0, which would remove the first line, so one
            // for this line's first cell is built.
            const FunctionEdit own { change.editor, change.node, Rows ? line * change.node.columns() : line };
            return Rows ? own.removeRow() : own.removeColumn();
        });
    }

protected:
    HRESULT index(int32_t *result)
    {
        if (!result)
            return E_INVALIDARG;
        *result = m_index;
        return S_OK;
    }
    // Counts from 1; 0 means that setIndex has not been called.
    int m_index = 0;
};

class KVynApiMathMatRow : public MatrixLine<ZavOMathMatRow, true> {
public:
    HRESULT get_RowIndex(int32_t *result) override { return index(result); }
};

class KVynApiMathMatCol : public MatrixLine<ZavOMathMatCol, false> {
public:
    HRESULT get_ColIndex(int32_t *result) override { return index(result); }
    HRESULT get_Align(int32_t *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!findOwn(found))
            return E_FAIL;
        // A column without an entry takes the side of the first one, and an empty list gives an
        // empty word, which wordIndex turns into 0, "center".
        const QStringList all = found.node->columnSides();
        *result = wordIndex(all.value(m_index - 1, all.value(0)), kColumnSides, 3);
        return S_OK;
    }
    HRESULT put_Align(int32_t value) override
    {
        if (value < 0 || value > 2)
            return E_INVALIDARG;
        return edit("put_Align", [&](const FunctionEdit &change) -> HRESULT {
            QStringList all = change.node.columnSides();
            // Stricter than the getter, because the list is written by index below and has no
            // fallback for a column outside it.
            if (m_index < 1 || m_index > all.size())
                return E_FAIL;
            all[m_index - 1] = QLatin1String(kColumnSides[value]);
            // The sides of all columns are stored together, so the full list with one entry
            // changed goes into a copy of the structure, which the editor then applies.
            Structure structure = change.node.structure;
            structure.setColumnSides(all);
            return change.editor.setStructure(change.node, structure);
        });
    }
};

// Gives every class the same signature, so that createElement can keep them in a table of plain
// function pointers.
template <class Object> IKCoreObject *make(IKCoreObject *parent, const TextTarget &text)
{
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, text);
    return object;
}

}

HRESULT createElement(IKCoreObject *parent, const TextTarget &text, int type, IKCoreObject **out)
{
    using Maker = IKCoreObject *(*)(IKCoreObject *, const TextTarget &);
    // Indexed by type, in the order of the names in objectName. The null entries at 0 and 14 have
    // no class but must stay, or every later type would get the wrong one.
    static constexpr Maker makers[] = { nullptr, make<KVynApiMathAcc>, make<KVynApiMathBar>, make<KVynApiMathBox>,
        make<KVynApiMathBorderBox>, make<KVynApiMathDelim>, make<KVynApiMathEqArray>, make<KVynApiMathFrac>,
        make<KVynApiMathFunc>, make<KVynApiMathGroupChar>, make<KVynApiMathLimLow>, make<KVynApiMathLimUpp>,
        make<KVynApiMathMat>, make<KVynApiMathNary>, nullptr, make<KVynApiMathScrPre>, make<KVynApiMathRad>,
        make<KVynApiMathScrSub>, make<KVynApiMathScrSubSup>, make<KVynApiMathScrSup> };
    // Numbers outside the table and null entries both give E_NOTIMPL and leave out untouched.
    if (type < 0 || type >= int(std::size(makers)) || !makers[type])
        return E_NOTIMPL;
    *out = makers[type](parent, text);
    return S_OK;
}

HRESULT createApiOMathMatRow(IKCoreObject *parent, const TextTarget &text, int index, ZavOMathMatRow **out)
{
    auto *row = zbase::KComObject<KVynApiMathMatRow>::create();
    row->init(parent, text);
    // The 1-based index is stored unchecked, so a row that does not exist shows up only when the
    // object is used. Without this call the index would stay 0, which get_Args and Delete treat as
    // the first row.
    row->setIndex(index);
    *out = row;
    return S_OK;
}

HRESULT createApiOMathMatCol(IKCoreObject *parent, const TextTarget &text, int index, ZavOMathMatCol **out)
{
    auto *column = zbase::KComObject<KVynApiMathMatCol>::create();
    column->init(parent, text);
    // Needed before the object is handed out: put_Align refuses an index of 0, while get_Args
    // would quietly take the first column.
    column->setIndex(index);
    *out = column;
    return S_OK;
}

}
