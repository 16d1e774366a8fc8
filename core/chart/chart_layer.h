#pragma once
// A chart on a page: its markup, from which all is painted, and the workbook behind it.
#include "core/chart/chart_scene.h"
#include "core/chart/workbook.h"
#include "core/drawing/format_item.h"
#include "core/drawing/shape_face.h"
#include "core/edit/alike_texts.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "core/markup/package.h"
#include "core/text/font_table.h"

#include <functional>

struct IKBlipAtom;

namespace drawing {
class ShapeTree;
}

namespace chart {

class ChartTheme;
class KCTTextFrame;
class LateCells;
class Node;

/// The chart's parts as a package, while somebody reads pictures from it.
struct ChartPictures {
    std::unique_ptr<opc::Package> package;
    PictureSource source;
};

/// Changes belong into a transaction, which undo takes back whole. Nothing that a file held gets lost: what nobody
/// changes is written back as it was.
class KCTChartLayer final : public AbstractAtomModel,
                            public DefaultLayer,
                            public drawing::IShapeContent,
                            public drawing::IAlikeContent,
                            public IFormattedContent {
public:
    static std::atomic<int> s_class_type_counter;

    KCTChartLayer();
    ~KCTChartLayer() override;

    int getModelType() const override;
    int getLayerType() const override;
    ZavAtomPtr &getAtom(int) override { return m_data; }
    AbstractModel *cloneContent(drawing::AbstractShape *host) override;
    FormatTargetPtr formats(FormatsFor who) override;

    drawing::AbstractShape *frame() const;
    /// What its colours and fonts mean: as on that page, unless the chart brought a theme of its own along.
    /// page: null for the one it lies on. May be null.
    drawing::IThemeAgent *theme(drawing::IThemeAgent *page = nullptr) const;
    drawing::IThemeAgent *pageTheme() const;
    /// It gives up the theme that it brought along.
    void followPage();
    /// Colours of the page for all series and points, by the number of `applyPalette`.
    HRESULT setPalette(int palette);

    /// In the window that the user works in. Part::None when the chart as a whole is meant.
    PartRef selectedElement() const;

    // Looks of elements: what shows, be it said by the element or chosen by itself. A null value goes back to that.
    // In the colours of the page, whatever theme the chart has.
    drawing::Fill fillOf(const PartRef &element) const;
    HRESULT setFill(const PartRef &element, const drawing::Fill &fill);
    drawing::Outline lineOf(const PartRef &element) const;
    HRESULT setLine(const PartRef &element, const drawing::Outline &line);
    drawing::EffectList effectsOf(const PartRef &element) const;
    HRESULT setEffects(const PartRef &element, const drawing::EffectList &effects);
    // Only what the element says itself.
    drawing::Shape3D bodyOf(const PartRef &element) const { return ownLookOf(element).body; }
    HRESULT setBody(const PartRef &element, const drawing::Shape3D &body);
    drawing::Scene3D spaceOf(const PartRef &element) const { return ownLookOf(element).space; }
    HRESULT setSpace(const PartRef &element, const drawing::Scene3D &space);
    /// Of the words, as they show: on dark bars they may be lighter than anybody said.
    drawing::Color inkOf(const PartRef &element) const;
    void setInk(const PartRef &element, const drawing::Color &color);
    /// The set of colours that was chosen last, by the number that scripts and other programs know; 10 when nobody chose one.
    /// It only names them.
    int colorStyle() const;
    void setColorStyle(int number);
    /// Fill, line, effects and the colour of the words as the theme has them for that style.
    /// line, effects: in place of the style's, in its colours.
    void setStyle(const PartRef &element, const drawing::ShapeStyle &style, const drawing::Outline *line = nullptr,
        const drawing::EffectList *effects = nullptr);

    const QByteArray &markup() const;
    void setMarkup(const QByteArray &markup);
    /// What the markup says.
    std::shared_ptr<const Source> source() const;
    /// The same as a tree, for looking only. Valid until the next change.
    const Node &shown() const;
    /// Changes a copy of that tree, which becomes the chart unless `change` fails. Within the caller's step.
    HRESULT edit(const std::function<HRESULT(Node &root)> &change);

    /// The words of an element, made on first call; null for elements that show none.
    KCTTextFrame *textFrame(const PartRef &part);
    /// Texts that were made say what the chart does now.
    void catchUp();
    /// Of the selected element, else of all.
    std::vector<drawing::AbstractTextFrame *> innerTexts() override;
    bool hasTextsLike(const drawing::IAlikeContent &other) const override;
    /// Titles and labels that people wrote themselves.
    std::vector<drawing::AbstractTextFrame *> wordTexts() override;
    bool removeSelected() override;
    /// Words as they show; those of the whole chart for Part::ChartArea.
    std::vector<const SceneText *> wordsOf(const PartRef &element) const;
    /// Each font that the chart names, with the words that are set in it. Of the theme: "+mn-lt".
    void visitFonts(const std::function<void(const QString &font, const QString &words)> &visit) const;
    /// All words and tiled pictures become larger or smaller.
    void scaleContent(double factor);
    /// False when the chart doesn't name it.
    bool replaceFont(const QString &name, const QString &replacement);
    /// As KFontTable::nameHere does, once the chart has come to another document.
    void nameFonts();
    /// Names of series and categories, each once, though some may be the same.
    QStringList dataNames() const;
    /// Within the caller's step. Answers how many became others.
    int renameData(const std::function<QString(const QString &)> &newName);
    void onSelfAfterTransaction(ZavTransactionType type) override;

    /// What people drew on the chart, in EMU from its upper left corner; null when nobody did.
    drawing::ShapeTree *userShapeTree() const;
    /// The same, made when there is none. Null for charts that lie on no page.
    drawing::ShapeTree *ensureUserShapeTree();

    /// Null when the data lie elsewhere: in a linked file, or nowhere.
    std::shared_ptr<const Workbook> workbook() const;
    /// Costs nothing while scripts fill its cells.
    bool hasWorkbook() const;
    void setWorkbook(const Workbook &workbook);
    QStringList sheetNames() const;
    /// Other values in the cells that it has. The chart follows when somebody looks at it. change: null refuses.
    HRESULT changeCells(const std::function<std::shared_ptr<const LateCells>(const LateCells &)> &change);
    /// The path of a workbook that isn't embedded; empty for all others.
    QString linkedFile() const;
    /// Where the linked workbook lies now; empty: nowhere, and the chart keeps its values. Does nothing for embedded ones.
    void setLinkedFile(const QString &address);

    /// Where looks within the markup find their pictures.
    ChartPictures pictures() const;
    /// The relationship that leads from the chart to that picture, made when there is none.
    QString relate(const IKBlipAtom *picture);

    /// What it looks like in that size. Twips.
    std::shared_ptr<const Scene> scene(const QSizeF &size) const;
    zbase::tv_stdptr<IKFontTable> fontTable() const;
    /// For whoever lays out or paints its words.
    std::shared_ptr<const TxEmbeddedFonts::OfDocument> broughtFonts() const { return KFontTable::broughtTo(fontTable().get()); }

    /// For the file formats.
    const zav::RawParts &parts() const { return m_data->rawParts(); }
    void setParts(const zav::RawParts &parts);
    /// What it holds now came from a file.
    void noteAsRead();
    /// The markup, unless it is as others wrote it.
    const zav::RawParts::Part *ownPart() const;

private:
    QSizeF shownSize() const;
    /// What shows of it; of an element that can't be seen now what is said about it.
    SceneItem lookOf(const PartRef &element) const;
    SceneItem ownLookOf(const PartRef &element) const;

    void renameFonts(const std::function<QString(const QString &)> &newName);
    const zav::RawParts::Part *chartPart() const;
    const zav::RawParts::Part *workbookPart() const;
    void replacePart(const QString &owner, const zav::RawParts::Part &with);
    void followTexts();
    /// For one more part that the chart refers to.
    QString freeOwner() const;
    /// Drops what was derived from a part that is no longer there.
    void refresh() const;

    ZavAtomPtr m_data;
    bool m_areTextsLate = false; ///< nobody has looked at what changed yet
    // Derived, from the bytes that stand beside them.
    zbase::ByteSourcePtr m_asRead;
    mutable zbase::ByteSourcePtr m_known, m_knownBook, m_knownTheme;
    mutable QByteArray m_markup;
    mutable QString m_bookId; ///< of the relationship that leads to the workbook
    mutable std::shared_ptr<const Source> m_source;
    mutable std::shared_ptr<const Node> m_tree;
    mutable std::shared_ptr<const Workbook> m_workbook;
    mutable std::unique_ptr<ChartTheme> m_theme; ///< null for most
    mutable std::shared_ptr<const Scene> m_scene;
    mutable QSizeF m_sceneSize;
    mutable QStringList m_sceneFonts;
};

/// The chart in a shape, or null.
KCTChartLayer *chartOf(const drawing::AbstractShape *shape);

}
