// Labels of series, points and trend lines.
#include "vyn/automation/charts/chart_series.h"

#include "core/base/list_place.h"
#include "core/chart/extensions.h"

#include <QSet>

using namespace chart;
using namespace oldapi;

// Writes every flag anew, so nothing of the former choice shows through. A part that the caller
// leaves open takes the value that the type implies for this kind of chart. A group whose series
// allow c:explosion counts as one with shares, one that allows c:bubbleSize as one with sizes;
// without a group neither holds. Example: type 5 turns on category and percentage where there are
// shares, and the value alone where there are none.
void LabelParts::showIn(Node &labels, const Node *group) const
{
    constexpr int Value = 2, Percent = 3, Label = 4, LabelAndPercent = 5, Bubble = 6;
    const auto show = [&](const char *what, const VARIANT &wanted, bool usual) { labels.set(what, VariantArg(wanted).toBool(usual)); };
    const bool hasShares = group && allowsInSeries(group->name(), "c:explosion"), hasSizes = group && allowsInSeries(group->name(), "c:bubbleSize");
    const bool isShare = type == Percent || type == LabelAndPercent;
    // The mark has to go, or the labels would stay hidden whatever the flags below say.
    labels.remove("c:delete");
    show("c:showLegendKey", key, false);
    show("c:showSerName", name, false);
    show("c:showCatName", category, type == Label || (type == LabelAndPercent && hasShares));
    show("c:showVal", value, type == Value || (isShare && !hasShares) || (type == Bubble && !hasSizes));
    // Percentages and sizes are tied to the kind of chart, so even an explicit wish writes false
    // where the group has none. The flags above follow an explicit wish in any chart.
    labels.set("c:showPercent", hasShares && VariantArg(percent).toBool(isShare));
    labels.set("c:showBubbleSize", hasSizes && VariantArg(size).toBool(type == Bubble));
    // Without a text the present separator stays, so a mere change of type doesn't lose it.
    if (VariantArg(separator).isText())
        labels.make("c:separator")->setText(KVariant(separator).toQString());
}

namespace {

// The first entry has a second job: readWord answers with it when a file has a word that isn't in
// the table. The number for moved labels isn't listed, so both get_Position and put_Position deal
// with it before they use the table.
constexpr ChartWord kPlaces[] = { { "bestFit", 5 }, { "ctr", -4108 }, { "r", -4152 }, { "l", -4131 }, { "t", 0 }, { "b", 1 }, { "outEnd", 2 },
    { "inEnd", 3 }, { "inBase", 4 } };

/// Labels of a series and single ones say the same things.
template <class I> class LabelObject : public KChartPart<I> {
public:
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, this->chart(), this->part(), result); }
    CHART_TURN
    CHART_SHADOW
    /// Equations of trend lines have words and a look, and nothing else that labels have.
    bool isEquation() const { return this->part().part == Part::TrendlineLabel; }
    // Hides the base's version, which isn't virtual. The CHART_FLAG members below are expanded
    // inside this class and therefore find this one, which is how equations come to refuse them.
    HRESULT readFlag(VARIANT_BOOL *result, const char *path, bool missing) const { return isEquation() ? E_ACCESSDENIED : KChartPart<I>::readFlag(result, path, missing); }
    HRESULT writeFlag(const char *property, const char *path, VARIANT_BOOL value)
    {
        return isEquation() ? E_ACCESSDENIED : KChartPart<I>::writeFlag(property, path, value);
    }
    /// Where a single label says nothing, what those of the whole series say counts.
    const Node *said(const char *child) const
    {
        // The series is asked only for parts of the kind Labels, and only if the label exists but
        // lacks the child. The label of a trend line thus answers for itself alone. The result can
        // be null, so callers need a default.
        const Node *e = this->element(), *own = e ? e->find(child) : nullptr;
        const Node *all = own || !e || this->part().part != Part::Labels ? nullptr : elementOf(this->chart()->shown(), { Part::Labels, this->part().series });
        return all ? all->find(child) : own;
    }
    /// It, and single labels that say something of their own.
    std::vector<Node *> withSingle(Node &labels) const
    {
        // For one label followers() is the empty version of the base, and the list holds just that
        // label. For a whole series it holds the single labels that aren't deleted, then the
        // common node. Setters go through this list because said() prefers a label's own setting:
        // writing to the common node alone would leave those labels as they were.
        std::vector<Node *> all = this->followers(labels, "");
        all.push_back(&labels);
        return all;
    }
    HRESULT get_AutoText(VARIANT_BOOL *result) override { return this->read(result, [](const Node &e) { return e.find("c:tx") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    /// Without it the present words stay as they are.
    HRESULT put_AutoText(VARIANT_BOOL value) override
    {
        // Taken before the edit, while the automatic words can still be read from the chart. They
        // stay empty for a whole series and for labels that have words of their own, and then
        // nothing is written below.
        const QString words = !value && this->element() && !this->element()->find("c:tx") && this->part().point >= 0 ? shownWords(this->chart(), this->part()) : QString();
        return this->change("AutoText", value, [&](Node &e, Node &) {
            if (value)
                e.remove("c:tx");
            // Switching on for a whole series also drops the words of its single labels; switching
            // off touches none of them.
            for (Node *label : value ? this->followers(e, "") : std::vector<Node *>())
                label->remove("c:tx");
            if (!words.isEmpty())
                setWords(e, words);
            return S_OK;
        });
    }
    bool isLinked() const
    {
        // Labels without a pattern of their own count as linked to the cells.
        const Node *format = said("c:numFmt");
        return !format || format->attribute("sourceLinked") == QLatin1String("1");
    }
    /// The pattern of the values unless labels have another one.
    QString pattern() const
    {
        // While linked, the format of the series wins over a code that is still stored in
        // c:numFmt. That code is the fallback if the series isn't found in the source, and
        // "General" if there is no code at all.
        const Series *series = isLinked() ? seriesIn(*this->chart()->source(), this->part().series) : nullptr;
        const QString code = series ? series->format : said("c:numFmt") ? said("c:numFmt")->attribute("formatCode") : QString();
        return code.isEmpty() ? QStringLiteral("General") : code;
    }
    HRESULT get_NumberFormat(BSTR *result) override { return this->element() ? answer(result, pattern()) : E_ACCESSDENIED; }
    static void setPattern(Node &label, const QString &code, bool isLinked)
    {
        label.make("c:numFmt")->setAttribute("formatCode", code);
        label.make("c:numFmt")->setAttribute("sourceLinked", isLinked ? "1" : "0");
    }
    HRESULT put_NumberFormat(BSTR value) override
    {
        const QString code = bstrToQString(value);
        // An empty pattern is refused before anything is edited. The link is cut together with the
        // new code, since pattern() would otherwise go on answering with the format of the series.
        return code.isEmpty() ? E_INVALIDARG : this->change("NumberFormat", value, [&](Node &e, Node &) {
            for (Node *label : withSingle(e))
                setPattern(*label, code, false);
            return S_OK;
        });
    }
    HRESULT get_NumberFormatLinked(VARIANT_BOOL *result) override
    {
        return this->read(result, [this](const Node &) { return isLinked() ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT put_NumberFormatLinked(VARIANT_BOOL value) override
    {
        // Read before the edit, so that cutting the link keeps the look. Example: with "0.00" in
        // the series and no c:numFmt, setting false stores "0.00" with sourceLinked "0", and the
        // labels look as before.
        const QString code = this->element() ? pattern() : QString();
        return this->change("NumberFormatLinked", value, [&](Node &e, Node &) {
            for (Node *label : withSingle(e))
                setPattern(*label, code, value != 0);
            return S_OK;
        });
    }
    CHART_LOCAL_FORMAT
    CHART_FLAG(ShowLegendKey, "c:showLegendKey", false)
    CHART_FLAG(ShowSeriesName, "c:showSerName", false)
    CHART_FLAG(ShowCategoryName, "c:showCatName", false)
    CHART_FLAG(ShowValue, "c:showVal", false)
    // Only some kinds of charts have these.
    bool isOf(const char *child) const { return this->element() && allowsInSeries(groupOf(this->chart()->shown(), findSeries(this->chart()->shown(), this->part().series))->name(), child); }
    HRESULT writePart(const char *property, const char *path, const char *kind, VARIANT_BOOL value)
    {
        // Switching off what this kind of chart doesn't have succeeds without an edit, while
        // switching it on fails. A label that is gone is told apart from that by E_ACCESSDENIED.
        return isOf(kind) ? this->writeFlag(property, path, value) : !this->element() ? E_ACCESSDENIED : value ? E_FAIL : S_OK;
    }
    HRESULT get_ShowPercentage(VARIANT_BOOL *result) override { return this->readFlag(result, "c:showPercent", false); }
    HRESULT put_ShowPercentage(VARIANT_BOOL value) override { return writePart("ShowPercentage", "c:showPercent", "c:explosion", value); }
    HRESULT get_ShowBubbleSize(VARIANT_BOOL *result) override { return this->readFlag(result, "c:showBubbleSize", false); }
    HRESULT put_ShowBubbleSize(VARIANT_BOOL value) override { return writePart("ShowBubbleSize", "c:showBubbleSize", "c:bubbleSize", value); }
    HRESULT get_Type(VARIANT *result) override
    {
        constexpr int32_t Words = 4;
        const Node *e = this->element();
        // An equation has none of the flags that are added up below, so it gets a fixed number.
        if (!e || isEquation())
            return e ? giveVariant(result, Words) : E_ACCESSDENIED;
        // By value, percentage, category and size; other combinations have no number.
        static const QHash<int, int> types = { { 0, NoDataLabels }, { 1, 2 }, { 2, 3 }, { 4, 4 }, { 6, 5 }, { 8, 6 } };
        // Each flag has its own bit, so sums can't be confused. Percentage and category give 2 + 4
        // = 6, which the table turns into type 5. Value and category give 1 + 4 = 5, which isn't a
        // key, and QHash answers 0 for it.
        const int shown = e->flag("c:showVal") + 2 * e->flag("c:showPercent") + 4 * e->flag("c:showCatName") + 8 * e->flag("c:showBubbleSize");
        return giveVariant(result, int32_t(types.value(shown)));
    }
    HRESULT put_Type(VARIANT value) override
    {
        constexpr int Percent = 3, LabelAndPercent = 5, Bubble = 6;
        if (!VariantArg(value).isNumber() || isEquation())
            return isEquation() ? E_ACCESSDENIED : E_INVALIDARG;
        // Numbers outside 2 to 6 aren't refused but mean no labels: 1 and 9 both become
        // NoDataLabels.
        const int wanted = VariantArg(value).toLong(), type = wanted < 2 || wanted > Bubble ? NoDataLabels : wanted;
        const KVariant usual {};
        return this->change("Type", value, [&](Node &e, Node &root) {
            // Checked here because showIn wouldn't fail: it would quietly show values in place of
            // the percentages or sizes.
            if (((type == Percent || type == LabelAndPercent) && !isOf("c:explosion")) || (type == Bubble && !isOf("c:bubbleSize")))
                return E_FAIL;
            // Nothing is given but the type, so all flags follow from it and the separators stay.
            const LabelParts parts { type, usual, usual, usual, usual, usual, usual, usual };
            for (Node *label : withSingle(e))
                parts.showIn(*label, groupOf(root, findSeries(root, this->part().series)));
            return S_OK;
        });
    }
    /// Where labels stand that nobody placed, as files name it.
    QByteArray usualPlace() const
    {
        // Needs the group of the series, as the usual place depends on the kind of chart. If
        // either is missing the name stays empty, and the answer is "ctr".
        const Node *series = this->element() ? findSeries(this->chart()->shown(), this->part().series) : nullptr, *group = series ? groupOf(this->chart()->shown(), series) : nullptr;
        const QByteArray name = group ? group->name() : QByteArray();
        // The ending without its first letter fits both "stacked" and "percentStacked", whose S
        // differ in case.
        if (name == "c:barChart")
            return group->value("c:grouping").endsWith(QLatin1String("tacked")) ? "ctr" : "outEnd";
        if (name == "c:pieChart" || name == "c:pie3DChart" || name == "c:ofPieChart")
            return "bestFit";
        return name == "c:lineChart" || name == "c:scatterChart" || name == "c:bubbleChart" || name == "c:stockChart" ? "r" : name == "c:radarChart" ? "outEnd" : "ctr";
    }
    HRESULT get_Position(ZavDataLabelPosition *result) override
    {
        if (isEquation())
            return E_ACCESSDENIED;
        // An offset other than zero in either direction counts as moved, whatever c:dLblPos says.
        // A null result skips this branch, which writes to it, and is refused by readWord.
        const Node *layout = this->element() ? this->element()->find("c:layout/c:manualLayout") : nullptr;
        if (result && layout && (layout->number("c:x") != 0 || layout->number("c:y") != 0))
            return *result = ZavDataLabelPosition(Moved), S_OK;
        const Node *place = said("c:dLblPos");
        // The label's own word is read first. What is handed over as missing is the word of the
        // series, or else the usual place of the chart.
        return this->readWord(result, "c:dLblPos", kPlaces, (place ? place->attribute("val").toLatin1() : usualPlace()).constData());
    }
    HRESULT put_Position(ZavDataLabelPosition value) override
    {
        // Moved can be read but not chosen. Setting it back succeeds without an edit, so a script
        // may write the value that it has read.
        if (int(value) == Moved || isEquation())
            return this->element() && !isEquation() ? S_OK : E_ACCESSDENIED;
        for (const ChartWord &place : kPlaces) {
            if (place.number != int(value))
                continue;
            return this->change("Position", value, [&](Node &e, Node &root) {
                const Node *series = findSeries(root, this->part().series);
                // Tested before the first label is touched, so a refused place leaves all of them
                // as they were.
                if (!series || !allowsLabelAt(*groupOf(root, series), QString::fromLatin1(place.word)))
                    return E_INVALIDARG;
                // Labels that were moved go back, too.
                for (Node *label : withSingle(e)) {
                    label->set("c:dLblPos", place.word);
                    label->remove("c:layout");
                }
                return S_OK;
            });
        }
        return E_INVALIDARG;
    }
    HRESULT get_Separator(VARIANT *result) override
    {
        const Node *e = this->element(), *own = said("c:separator");
        // Without a separator the answer is the number for automatic, not the text that is shown
        // then; get_SeparatorText gives that one.
        return !e ? E_ACCESSDENIED : giveVariant(result, own ? KVariant(own->text()) : KVariant(int32_t(Automatic)));
    }
    HRESULT put_Separator(VARIANT value) override
    {
        // The number 1 stands for automatic and removes the element. Other numbers are refused,
        // and texts are taken as they are, even empty ones.
        const bool isAutomatic = VariantArg(value).isNumber() && VariantArg(value).toLong() == Automatic;
        if (isEquation() || (!isAutomatic && !VariantArg(value).isText()))
            return isEquation() ? E_ACCESSDENIED : E_INVALIDARG;
        const QString text = KVariant(value).toQString();
        return this->change("Separator", value, [&](Node &e, Node &) {
            for (Node *labels : withSingle(e))
                isAutomatic ? labels->remove("c:separator") : labels->make("c:separator")->setText(text);
            return S_OK;
        });
    }
    HRESULT get_SeparatorText(BSTR *result) override { return this->element() ? answer(result, separator()) : E_ACCESSDENIED; }
    HRESULT get_ShowRange(VARIANT_BOOL *result) override
    {
        return this->read(result, [](const Node &e) {
            const Node *extension = extensionOf(e, kLabelExtension);
            return extension && extension->flag("c15:showDataLabelsRange") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_ShowRange(VARIANT_BOOL value) override
    {
        return isEquation() ? E_ACCESSDENIED : this->change("ShowRange", value, [&](Node &e, Node &) {
            // Switching on makes the extension where it is missing. Switching off has a call of
            // its own, which makes none.
            for (Node *labels : withSingle(e))
                value ? void(extensionOf(*labels, kLabelExtension, true)->set("c15:showDataLabelsRange", true))
                      : removeFromExtension(*labels, kLabelExtension, "c15:showDataLabelsRange");
            return S_OK;
        });
    }
    /// The cells that all labels of the series take words from.
    HRESULT get_RangeFormula(BSTR *result) override
    {
        // The cells are kept with the series, not with the label. Asking any label of the series
        // therefore gives the same answer, and an empty text if there are no cells.
        const Node *series = this->element() ? findSeries(this->chart()->shown(), this->part().series) : nullptr;
        const Node *extension = series ? extensionOf(*series, kDataExtension) : nullptr, *formula = extension ? extension->find("c15:datalabelsRange/c15:f") : nullptr;
        return series ? answer(result, formula ? QLatin1Char('=') + formula->text() : QString()) : E_ACCESSDENIED;
    }
    HRESULT put_RangeFormula(BSTR value) override
    {
        const QString text = bstrToQString(value);
        const Range cells = Range::parse(text);
        const auto book = this->element() ? this->chart()->workbook() : nullptr;
        // Null is refused, though an empty text is allowed and passes an empty range on. A text
        // that isn't empty but can't be read as cells is refused as well.
        if (!value || !book || (cells.isEmpty() && !text.isEmpty()))
            return this->element() ? E_INVALIDARG : E_ACCESSDENIED;
        // The range gets its sheet from withSheet before it is stored; an empty one has nothing to
        // complete and skips that.
        return this->change("RangeFormula", value, [&](Node &, Node &root) { return setLabelCells(*findSeries(root, this->part().series), *book, cells.isEmpty() ? cells : withSheet(cells, root, book.get())), S_OK; });
    }

private:
    enum { Automatic = 1, Moved = 7 };
    QString separator() const
    {
        const Node *node = said("c:separator");
        return node ? node->text() : QStringLiteral("; ");
    }
};

// One label of a point, or the equation of a trend line. It adds words and a place to what it
// shares with the labels of a series.
class KVynDataLabel : public LabelObject<vynoldapi::DataLabel> {
    CHART_INTERFACES(KVynDataLabel, DataLabel)
    // One that says nothing lies nowhere.
    bool isSeen() const { return element() && !placeOfPart(chart(), part()).isNull(); }
    HRESULT get_Left(double *result) override { return isSeen() ? LabelObject::get_Left(result) : E_INVALIDARG; }
    HRESULT get_Top(double *result) override { return isSeen() ? LabelObject::get_Top(result) : E_INVALIDARG; }
    HRESULT get_Characters(VARIANT start, VARIANT length, ZavChartCharacters **result) override
    {
        // Start and length may be left out; 1 and -1 then stand for them.
        return element() ? VynChartShapeTreeApiFactory::CreateChartCharacters(this, chart(), part(), VariantArg(start).toLong(1), VariantArg(length).toLong(-1), result) : E_ACCESSDENIED;
    }
    HRESULT get_IsTrendlineLabel(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return part().part == Part::TrendlineLabel ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT get_Text(BSTR *result) override { return element() ? answer(result, wordsForScripts(chart(), part())) : E_ACCESSDENIED; }
    HRESULT put_Text(BSTR value) override
    {
        const QString text = bstrToQString(value);
        // The words go through changeWords, so a text such as "=Sheet1!$B$1" links the label to a
        // cell. Caption and the old formula members end up here, too, and are recorded as Text.
        return change("Text", value, [&](Node &, Node &root) { return changeWords(root, chart(), part(), text); });
    }
    CHART_FORMULAS
    HRESULT get_LabelHeight(double *result) override { return get_Height(result); }
    HRESULT get_LabelWidth(double *result) override { return get_Width(result); }
    HRESULT get_Caption(BSTR *result) override { return get_Text(result); }
    HRESULT put_Caption(BSTR value) override { return put_Text(value); }
};

// The labels of one series together. Its setters also reach single labels, as followers() lists
// them here.
class KVynDataLabels : public LabelObject<vynoldapi::DataLabels> {
    CHART_INTERFACES(KVynDataLabels, DataLabels)
    HRESULT get_Count(int32_t *result) override
    {
        // Counts the values of the series, not the c:dLbl nodes, so points without settings of
        // their own are included. A series that isn't in the source has none.
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            return series ? int32_t(series->values.size()) : 0;
        });
    }
    HRESULT Item(VARIANT index, ZavDataLabel **result) override
    {
        const HRESULT hr = check(index);
        // The object needs no c:dLbl of its own to be made; it only remembers series and point.
        return FAILED(hr) ? hr : createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::Labels, part().series, listPlace(VariantArg(index).toLong()) });
    }
    HRESULT CloneDataLabel(VARIANT index) override
    {
        const HRESULT hr = check(index);
        return FAILED(hr) ? hr : change("CloneDataLabel", [&](Node &labels, Node &) {
            // Words and places stay their own.
            static const QSet<QByteArray> own { "c:idx", "c:layout", "c:tx", "c:delete", "c:dLbl", "c:showLeaderLines", "c:leaderLines", "c:extLst" };
            std::vector<Node *> all = followers(labels, "");
            // Deleted labels aren't in the list. If the label asked for is one of them, or has no
            // node, the common settings serve as the model.
            const auto model = std::find_if(all.begin(), all.end(), [&](const Node *label) { return int(label->number("c:idx")) == listPlace(VariantArg(index).toLong()); });
            // A copy, because the model is itself among the labels that are emptied below. It has
            // to be taken before the push_back, which may invalidate the iterator.
            const std::unique_ptr<Node> look = model == all.end() ? labels.clone() : (*model)->clone();
            all.push_back(&labels);
            for (Node *label : all) {
                // Collected first and removed afterwards, as removing while walking the children
                // would disturb the loop.
                std::vector<const Node *> old;
                for (const auto &child : label->children()) {
                    if (!own.contains(child->name()))
                        old.push_back(child.get());
                }
                for (const Node *child : old)
                    label->remove(child);
                for (const auto &child : look->children()) {
                    if (!own.contains(child->name()))
                        label->put(child->clone());
                }
            }
            return S_OK;
        });
    }
    // Each label has its own.
    HRESULT get_Width(double *) override { return E_ACCESSDENIED; }
    HRESULT get_Height(double *) override { return E_ACCESSDENIED; }

protected:
    // The path is ignored: whatever is set for the series goes to all single labels but the
    // deleted ones, which stay as they are.
    std::vector<Node *> followers(Node &labels, const char *) const override
    {
        std::vector<Node *> shown = labels.all("c:dLbl");
        shown.erase(std::remove_if(shown.begin(), shown.end(), [](const Node *label) { return label->flag("c:delete"); }), shown.end());
        return shown;
    }

private:
    HRESULT check(const VARIANT &index)
    {
        int32_t count = 0;
        // Anything but a number becomes 0 and fails the range test. With 3 values, 1 to 3 pass and
        // 0 and 4 are refused; a missing element is reported first, by get_Count.
        const int number = VariantArg(index).isNumber() ? VariantArg(index).toLong() : 0;
        const HRESULT hr = get_Count(&count);
        return FAILED(hr) ? hr : number < 1 || number > count ? E_INVALIDARG : S_OK;
    }
};

}

HRESULT createDataLabelObject(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, ZavDataLabel **out)
{
    return createChartObject<KVynDataLabel>(out, parent, chart, part);
}

HRESULT createDataLabels(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    // Only Labels without a point mean the whole series. A point, or the label of a trend line,
    // gives a single object.
    return part.part == Part::Labels && part.point < 0 ? createChartObject<KVynDataLabels>(out, parent, chart, part)
                                                       : createChartObject<KVynDataLabel>(out, parent, chart, part);
}
