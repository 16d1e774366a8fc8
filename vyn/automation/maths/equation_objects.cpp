#include "vyn/api/framework/numbered_items.h"
#include "vyn/automation/maths/equation_target.h"

#include "core/maths/math_manager.h"

namespace apimaths {

constexpr HRESULT ValueOutOfRange = HRESULT(0x800A16D3), NotForThisValue = HRESULT(0x800A16DD),
                  NotForInline = HRESULT(0x800A11FD);

bool find(const TextTarget &text, Found &found)
{
    IKOMathMgr *manager = text.isAlive() ? text.frame()->mathMgr() : nullptr;
    const int start = text.isAlive() ? text.start() : 0;
    if (!manager || !manager->mathRangeAt(start, &found.equation))
        return false;
    found.tree = manager->tree(found.equation);
    found.place = placeAt(found.tree, start);
    for (const Node &node : found.place.list->nodes) {
        if (node.start == start || (node.type >= FunctionRun && start >= node.start && start < node.end))
            found.node = &node;
    }
    return true;
}

static TxBeanGCPRange rangeOf(const Node &node)
{
    return { node.start, node.end - node.start };
}

static TxBeanGCPRange rangeOf(const List &list)
{
    return { list.start, list.end - list.start };
}

static HRESULT answerRange(const TxBeanGCPRange &range, int32_t *start, int32_t *end)
{
    if (!start || !end)
        return E_INVALIDARG;
    *start = range.start;
    *end = range.end();
    return S_OK;
}

namespace {

// -------------------------------------------------------------------------------------------------------------- breaks

/// The bits between them say where the other lines begin, in the mark of an equation's first character.
constexpr ZVALUE StartsLine = 2, AlsoBreaks = 1 << 10;

int alignPoint(ZVALUE mark)
{
    return int(mark >> 2 & 0xFF);
}

class KVynApiMathBreak : public KApiOMathObject<ZavOMathBreak> {
public:
    HRESULT GetRange(int32_t *start, int32_t *end) override
    {
        return m_text.isAlive() ? answerRange(m_text.first().where(), start, end) : E_FAIL;
    }
    HRESULT Delete() override
    {
        if (std::exchange(m_isDeleted, true))
            return E_FAIL;
        return change({ "KApiOMathBreak", "Delete" },
            [&](MathEditor &editor, const Found &) { return editor.setMark(m_text.start(), Chp::MathBreak, 0); });
    }

private:
    bool m_isDeleted = false;
};

class KVynApiMathBreaks : public KApiOMathObject<ZavOMathBreaks, KNumberedItems<ZavOMathBreaks>> {
public:
    HRESULT get_Count(int32_t *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found))
            return E_FAIL;
        *result = places(found).size();
        return S_OK;
    }
    HRESULT Item(int32_t index, ZavOMathBreak **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found))
            return E_FAIL;
        const QVector<int> all = places(found);
        return index < 1 || index > all.size() ? E_INVALIDARG
                                               : create<KVynApiMathBreak>(GetParent(), m_text, { all[index - 1], 1 }, result);
    }
    HRESULT Add(int32_t position, ZavOMathBreak **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found) || position < m_text.start() || position > m_text.first().where().end())
            return E_FAIL;
        if (position < found.equation.start || position >= found.equation.end())
            return E_INVALIDARG;
        const HRESULT hr = change({ "KApiOMathBreaks", "Add" },
            [&](MathEditor &editor, const Found &) { return editor.setMark(position, Chp::MathBreak, StartsLine); });
        return FAILED(hr) ? hr : create<KVynApiMathBreak>(GetParent(), m_text, { position, 1 }, result);
    }

private:
    QVector<int> places(const Found &found) const
    {
        QVector<int> out;
        const Fragment all = MathEditor(m_text.frame()).read(found.equation);
        for (int i = 0; i < all.size(); ++i) {
            const ZVALUE value = all[i].format.has(Chp::MathBreak) ? all[i].format.value(Chp::MathBreak) : 0;
            if (value & StartsLine && (i || !alignPoint(value) || value & AlsoBreaks))
                out.append(found.equation.start + i);
        }
        return out;
    }
};

// ----------------------------------------------------------------------------------------------------------- arguments

/// The arguments of a function, or those of one row or column: every step-th from an offset.
class KVynApiMathArgs : public KApiOMathObject<ZavOMathArgs, KNumberedItems<ZavOMathArgs>> {
public:
    void choose(int step, int offset, int count)
    {
        m_step = step;
        m_offset = offset;
        m_count = count;
    }
    HRESULT get_Count(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = m_count;
        return S_OK;
    }
    HRESULT Item(int32_t index, ZavOMath **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found) || !found.node)
            return E_FAIL;
        const int64_t at = (int64_t(index) - 1) * m_step + m_offset;
        if (index < 1 || at >= int64_t(found.node->arguments.size()))
            return E_INVALIDARG;
        return createApiOMath(GetParent(), m_text, rangeOf(found.node->arguments[size_t(at)]), result);
    }
    HRESULT Add(const VARIANT *before, ZavOMath **result) override
    {
        int at = 0;
        const HRESULT hr = edit("Add", before, [&](const FunctionEdit &change, int place) {
            const int count = int(change.node.arguments.size());
            at = place < 0 ? count : std::min(place, count);
            return change.insertAt(at);
        });
        if (SUCCEEDED(hr))
            ++m_count;
        return FAILED(hr) || !result ? hr : Item(at + 1, result);
    }
    HRESULT RemoveArg(const VARIANT *which) override
    {
        const HRESULT hr = edit("RemoveArg", which, [&](const FunctionEdit &change, int place) {
            return place >= 0 && place < int(change.node.arguments.size()) ? FunctionEdit { change.editor, change.node, place }.removeArgument()
                                                             : E_FAIL;
        });
        if (SUCCEEDED(hr))
            --m_count;
        return hr;
    }

private:
    template <class Edit> HRESULT edit(const char *method, const VARIANT *which, Edit &&edit)
    {
        const VariantArg argument(which);
        if (!argument.isNumber())
            return E_NOTIMPL;
        const int place = int(argument.toLong());
        return change({ "KApiOMathArgs", method }, [&](MathEditor &editor, const Found &found) -> HRESULT {
            if (!found.node || (found.node->type != FunctionDelim && found.node->type != FunctionEqArray))
                return E_NOTIMPL; // others have as many as their kind needs
            return edit(FunctionEdit { editor, *found.node, 0 }, place);
        });
    }
    int m_step = 1, m_offset = 0, m_count = 0;
};

// ----------------------------------------------------------------------------------------------------------- functions

class KVynApiMathFunction : public KApiOMathObject<ZavOMathFunction> {
public:
    HRESULT get_Type(ZavOMathFunctionType *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found) || !found.node)
            return E_FAIL;
        int type = found.node->type;
        if (type == FunctionRun) {
            const Fragment first = MathEditor(m_text.frame()).read({ found.node->start, 1 });
            const auto has = [&](uint32_t id) { return !first.isEmpty() && first[0].format.has(id) && first[0].format.value(id); };
            type = has(Chp::MathNormal) ? FunctionNormalText : has(Chp::MathLiteral) ? FunctionLiteralText : FunctionRun;
        }
        *result = ZavOMathFunctionType(type);
        return S_OK;
    }
    HRESULT get_Args(ZavOMathArgs **result) override
    {
        Found found;
        return !result ? E_INVALIDARG
            : find(m_text, found) && found.node
            ? createApiOMathArgs(this, m_text, 1, 0, int(found.node->arguments.size()), result)
            : E_FAIL;
    }
#define ELEMENT(Name, Type)                                                                                            \
    HRESULT get_##Name(ZavOMath##Name **result) override { return element(Type, result); }
    ELEMENT(Acc, FunctionAcc)
    ELEMENT(Bar, FunctionBar)
    ELEMENT(Box, FunctionBox)
    ELEMENT(BorderBox, FunctionBorderBox)
    ELEMENT(Delim, FunctionDelim)
    ELEMENT(EqArray, FunctionEqArray)
    ELEMENT(Frac, FunctionFrac)
    ELEMENT(Func, FunctionFunc)
    ELEMENT(GroupChar, FunctionGroupChar)
    ELEMENT(LimLow, FunctionLimLow)
    ELEMENT(LimUpp, FunctionLimUpp)
    ELEMENT(Mat, FunctionMat)
    ELEMENT(Nary, FunctionNary)
    ELEMENT(ScrPre, FunctionScrPre)
    ELEMENT(Rad, FunctionRad)
    ELEMENT(ScrSub, FunctionScrSub)
    ELEMENT(ScrSubSup, FunctionScrSubSup)
    ELEMENT(ScrSup, FunctionScrSup)
#undef ELEMENT
    HRESULT get_OMath(ZavOMath **result) override
    {
        Found found;
        return !result ? E_INVALIDARG : find(m_text, found) ? createApiOMath(this, m_text, found.equation, result) : E_FAIL;
    }
    HRESULT GetRange(int32_t *start, int32_t *end) override
    {
        Found found;
        if (!start || !end)
            return E_INVALIDARG;
        return find(m_text, found) && found.node ? answerRange(rangeOf(*found.node), start, end) : E_FAIL;
    }

private:
    template <class Face> HRESULT element(int type, Face **result)
    {
        Found found;
        IKCoreObject *made = nullptr;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found) || !found.node || found.node->type != type)
            return E_FAIL;
        const HRESULT hr = createElement(this, m_text, type, &made);
        *result = static_cast<Face *>(made);
        return hr;
    }
};

class KVynApiMathFunctions : public KApiOMathObject<ZavOMathFunctions, KNumberedItems<ZavOMathFunctions>> {
public:
    HRESULT get_Count(int32_t *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        *result = find(m_text, found) ? int(listed(found).size()) : 0;
        return S_OK;
    }
    HRESULT Item(int32_t index, ZavOMathFunction **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found))
            return E_FAIL;
        const QVector<TxBeanGCPRange> all = listed(found);
        return index < 1 || index > all.size() ? E_FAIL : createApiOMathFunction(GetParent(), m_text, all[index - 1], result);
    }
    HRESULT Add(int32_t position, int32_t, ZavOMathFunctionType type, const VARIANT *numArgs, const VARIANT *numCols,
        ZavOMathFunction **result) override
    {
        const FunctionInfo *info = functionInfo(int(type));
        TxBeanGCPRange equation;
        IKOMathMgr *manager = m_text.isAlive() ? m_text.frame()->mathMgr() : nullptr;
        if (!info || !manager)
            return info ? E_FAIL : E_INVALIDARG;
        if (!manager->mathRangeAt(position, &equation) && !manager->mathRangeAt(position - 1, &equation))
            return E_FAIL;
        const auto number = [](const VARIANT *value, int usual) {
            const VariantArg argument(value);
            const int asked = argument.isNumber() ? int(argument.toLong()) : 0;
            return asked > 0 ? std::min(asked, 64) : usual;
        };
        const HRESULT hr = change({ "KApiOMathFunctions", "Add" }, [&](MathEditor &editor, const Found &) {
            Structure structure(QString::fromLatin1(info->element));
            int count = 0;
            for (const char *name : info->arguments)
                count += name != nullptr;
            if (info->type == FunctionMat) {
                const int columns = number(numCols, 2);
                structure.set("columns", QString::number(columns));
                structure.set("mcs", QStringLiteral("center*%1").arg(columns));
                count = number(numArgs, 2) * columns;
            } else if (info->isList) {
                count = number(numArgs, 1);
            }
            return editor.replace({ position, 0 }, makeFunction(structure, QVector<Fragment>(count), editor.formatAt(position)));
        });
        return FAILED(hr) || !result ? hr : createApiOMathFunction(GetParent(), m_text, { position, 1 }, result);
    }

private:
    /// Functions that lie inside the range, and what it holds of the text between them.
    QVector<TxBeanGCPRange> listed(const Found &found) const
    {
        const TxBeanGCPRange own = chosen(found);
        QVector<TxBeanGCPRange> out;
        for (const Node &node : found.place.list->nodes) {
            const int start = std::max(node.start, own.start), end = std::min(node.end, own.end());
            if (node.type < FunctionRun ? start == node.start && end == node.end : start < end || (!own.length && start == end))
                out.append({ start, end - start });
        }
        return out;
    }
};

// ----------------------------------------------------------------------------------------------------------- equations

class KVynApiMath : public KApiOMathObject<ZavOMath> {
public:
    HRESULT get_Functions(ZavOMathFunctions **result) override { return part<KVynApiMathFunctions>(result); }
    HRESULT get_Breaks(ZavOMathBreaks **result) override { return part<KVynApiMathBreaks>(result); }
    HRESULT get_Type(int32_t *result) override
    {
        return read(result, [&](const Found &found) { return manager()->shownPlace(found.equation) == InlineMath; });
    }
    HRESULT put_Type(int32_t value) override
    {
        if (value != 0 && value != 1)
            return ValueOutOfRange;
        return change({ "KApiOMath", "put_Type" }, [&](MathEditor &editor, const Found &found) {
            return editor.changeMathType(found.equation, value == 0);
        });
    }
    HRESULT get_ParentOMath(ZavOMath **result) override
    {
        Found found;
        return !result ? E_INVALIDARG : find(m_text, found) ? createApiOMath(this, m_text, found.equation, result) : E_FAIL;
    }
    HRESULT get_ParentFunction(ZavOMathFunction **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        *result = nullptr;
        const Node *function = find(m_text, found) ? parentFunction(found) : nullptr;
        return function ? createApiOMathFunction(this, m_text, rangeOf(*function), result) : S_OK;
    }
    HRESULT get_ParentRow(int32_t flag, ZavOMathMatRow **result) override
    {
        return matrixLine(flag, result, [&](const TextTarget &matrix, int cell, int columns) {
            return createApiOMathMatRow(this, matrix, cell < 0 ? 0 : cell / columns + 1, result);
        });
    }
    HRESULT get_ParentCol(int32_t flag, ZavOMathMatCol **result) override
    {
        return matrixLine(flag, result, [&](const TextTarget &matrix, int cell, int columns) {
            return createApiOMathMatCol(this, matrix, cell < 0 ? 0 : cell % columns + 1, result);
        });
    }
    HRESULT get_ParentArg(ZavOMath **result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        *result = nullptr;
        return find(m_text, found) && found.place.function ? createApiOMath(this, m_text, rangeOf(*found.place.list), result) : S_OK;
    }
    HRESULT get_ArgIndex(int32_t flag, int32_t *result) override
    {
        return read(result, [&](const Found &found) {
            const TxBeanGCPRange own = chosen(found);
            if (!found.place.function)
                return -1;
            if (!own.length || !found.node || found.node->type >= FunctionRun)
                return found.place.argument;
            return flag ? 0 : rangeOf(*found.node) == own ? -1 : found.place.argument;
        });
    }
    HRESULT get_NestingLevel(int32_t *) override { return E_NOTIMPL; }
    HRESULT get_ArgSize(int32_t *result) override
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found) || !found.place.function)
            return E_FAIL;
        *result = found.place.list->structure.number("argSz");
        return S_OK;
    }
    HRESULT put_ArgSize(int32_t value) override
    {
        return change({ "KApiOMath", "put_ArgSize" }, [&](MathEditor &editor, const Found &found) -> HRESULT {
            if (!found.place.function)
                return E_FAIL;
            const FunctionEdit edit { editor, *found.place.function, found.place.argument };
            return edit.resize(value - found.place.list->structure.number("argSz"));
        });
    }
    HRESULT get_Justification(int32_t *result) override
    {
        constexpr int Inline = 7;
        return read(result, [&](const Found &found) {
            const int place = manager()->shownPlace(found.equation);
            return place == InlineMath ? Inline : place - DisplayCenterGroup + 1;
        });
    }
    HRESULT put_Justification(int32_t value) override
    {
        constexpr int Inline = 7;
        int32_t type = 0;
        if (value < 1 || value > 4)
            return value == Inline ? NotForThisValue : ValueOutOfRange;
        if (SUCCEEDED(get_Type(&type)) && type == 1)
            return NotForInline;
        return change({ "KApiOMath", "put_Justification" }, [&](MathEditor &editor, const Found &found) {
            // Equations of one paragraph stand alike.
            AbstractTextStream *text = m_text.stream();
            TxBeanGCPRange paragraph;
            text->GetCurTextPara(text->LocateParaGCP(found.equation.start), nullptr, &paragraph);
            HRESULT hr = S_OK;
            for (const TxBeanGCPRange &each : manager()->GetTopMaths(paragraph)) {
                if (SUCCEEDED(hr) && manager()->shownPlace(each) != InlineMath)
                    hr = editor.setPlace(each, MathPlace(DisplayCenterGroup + value - 1));
            }
            return hr;
        });
    }
    /// How many characters of the first line the following ones begin under.
    HRESULT get_AlignPoint(int32_t *result) override
    {
        return read(result, [&](const Found &found) { return alignPoint(firstMark(MathEditor(m_text.frame()), found)); });
    }
    HRESULT put_AlignPoint(int32_t value) override
    {
        const int point = qBound(0, value, 255);
        return change({ "KApiOMath", "put_AlignPoint" }, [&](MathEditor &editor, const Found &found) {
            // A break that stands there is another thing.
            const ZVALUE now = firstMark(editor, found);
            const bool breaks = now & AlsoBreaks || (now & StartsLine && !alignPoint(now));
            const ZVALUE mark = (point || breaks ? StartsLine : 0) | ZVALUE(point) << 2 | (point && breaks ? AlsoBreaks : 0);
            return mark == now ? S_OK : editor.setMark(found.equation.start, Chp::MathBreak, mark);
        });
    }
    // Commands of the ribbon do these.
    HRESULT Linearize() override { return E_NOTIMPL; }
    HRESULT BuildUp() override { return E_NOTIMPL; }
    HRESULT Remove() override { return E_NOTIMPL; }
    HRESULT ConvertToMathText() override { return E_NOTIMPL; }
    HRESULT ConvertToNormalText() override { return E_NOTIMPL; }
    HRESULT ConvertToLiteralText() override { return E_NOTIMPL; }
    HRESULT GetRange(int32_t *start, int32_t *end) override
    {
        Found found;
        if (!start || !end)
            return E_INVALIDARG;
        return find(m_text, found) ? answerRange(chosen(found), start, end) : E_FAIL;
    }

private:
    static ZVALUE firstMark(const MathEditor &editor, const Found &found)
    {
        const Fragment first = editor.read({ found.equation.start, 1 });
        return first.isEmpty() || !first[0].format.has(Chp::MathBreak) ? 0 : first[0].format.value(Chp::MathBreak);
    }
    IKOMathMgr *manager() const { return m_text.frame()->mathMgr(); }
    template <class Read> HRESULT read(int32_t *result, Read &&read)
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        if (!find(m_text, found))
            return E_FAIL;
        *result = int32_t(read(found));
        return S_OK;
    }
    template <class Object, class Face> HRESULT part(Face **result)
    {
        Found found;
        const HRESULT hr = !result ? E_INVALIDARG : find(m_text, found) ? create<Object>(this, m_text, m_text.first().where(), result) : E_FAIL;
        if (SUCCEEDED(hr) && m_isPart)
            static_cast<Object *>(*result)->choosePart();
        return hr;
    }
    /// The function that the range is, else the one around it.
    const Node *parentFunction(const Found &found) const
    {
        const TxBeanGCPRange own = chosen(found);
        const bool isFunction = own.length && found.node && found.node->type < FunctionRun && rangeOf(*found.node) == own;
        return isFunction ? found.node : found.place.function;
    }
    /// Calls make(matrix, cell, columns); the cell is -1 for a range that holds a whole one.
    template <class Face, class Make> HRESULT matrixLine(int32_t flag, Face **result, Make &&make)
    {
        Found found;
        if (!result)
            return E_INVALIDARG;
        *result = nullptr;
        const Node *matrix = find(m_text, found) ? parentFunction(found) : nullptr;
        if (!matrix || matrix->type != FunctionMat)
            return S_OK;
        const TxBeanGCPRange own = chosen(found);
        const TextTarget target({ m_text.first().part(rangeOf(*matrix)) });
        if (!own.length && !flag)
            return make(target, -1, matrix->columns());
        for (size_t i = 0; i < matrix->arguments.size(); ++i) {
            const int start = matrix->arguments[i].start, end = matrix->arguments[i].end + 1; // with its mark
            if (own.start < start && end < own.end())
                return make(target, -1, matrix->columns());
            if (start <= own.end() && !(own.length && own.end() == start) && own.start < end)
                return make(target, int(i), matrix->columns());
        }
        return S_OK;
    }
};

class KVynApiMaths : public KApiOMathObject<ZavOMaths, KNumberedItems<ZavOMaths>> {
public:
    HRESULT get_Count(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = equations().size();
        return S_OK;
    }
    HRESULT Item(int32_t index, ZavOMath **result) override
    {
        const QVector<TxBeanGCPRange> all = equations();
        if (!result)
            return E_INVALIDARG;
        if (index < 1 || index > all.size())
            return E_FAIL;
        // Of an equation that reaches out of the range, the part inside; of a caret its place.
        const TxBeanGCPRange own = m_text.first().where(), &equation = all[index - 1];
        const int start = std::max(own.start, equation.start), end = std::min(own.end(), equation.end());
        const bool isPart = start > equation.start || (own.length && end < equation.end());
        const HRESULT hr = createApiOMath(GetParent(), m_text, isPart ? TxBeanGCPRange { start, end - start } : equation, result);
        if (SUCCEEDED(hr) && isPart)
            static_cast<KVynApiMath *>(*result)->choosePart();
        return hr;
    }

private:
    QVector<TxBeanGCPRange> equations() const
    {
        IKOMathMgr *manager = m_text.isAlive() ? m_text.frame()->mathMgr() : nullptr;
        if (!manager)
            return {};
        const TxBeanGCPRange own = m_text.first().where();
        QVector<TxBeanGCPRange> found = manager->GetTopMaths(own);
        // A caret right behind the equation that is being written belongs to it.
        TxBeanGCPRange edited;
        if (found.isEmpty() && !own.length && manager->editedMath(&edited) && edited.end() == own.start)
            found.append(edited);
        return found;
    }
};

}

HRESULT createApiOMath(IKCoreObject *parent, const TextTarget &text, const TxBeanGCPRange &range, ZavOMath **out)
{
    return create<KVynApiMath>(parent, text, range, out);
}

HRESULT createApiOMathFunction(IKCoreObject *parent, const TextTarget &text, const TxBeanGCPRange &range, ZavOMathFunction **out)
{
    return create<KVynApiMathFunction>(parent, text, range, out);
}

HRESULT createApiOMathArgs(IKCoreObject *parent, const TextTarget &text, int step, int offset, int count, ZavOMathArgs **out)
{
    auto *arguments = zbase::KComObject<KVynApiMathArgs>::create();
    arguments->init(parent, text);
    arguments->choose(step, offset, count);
    *out = arguments;
    return S_OK;
}

}

HRESULT CreateOMaths(IKCoreObject *parent, const TextTarget &text, oldapi::ZavOMaths **out)
{
    return createTextObject<apimaths::KVynApiMaths>(parent, text, out);
}
