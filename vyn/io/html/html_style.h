#pragma once
// What style sheets say of texts and cells, as far as slides know it.
#include <QColor>
#include <QHash>
#include <QSet>
#include <QString>

#include <functional>
#include <vector>

/// How characters look. What nobody said stays as in the text around. Lengths are points.
struct HtmlFont {
    QString family, link, linkTip;
    double size = 0; ///< 0: not said
    double larger = 1; ///< than the text around, where there is no size
    int bold = -1, italic = -1; ///< -1: not said
    int underline = 0; ///< TxUnderline
    int strike = 0, capitals = 0; ///< as Chp::Strike and Chp::Capitals
    int position = 0; ///< 1 above the line, -1 below
    QColor color, highlight;
    bool linkLooksLikeText = false;

    bool operator==(const HtmlFont &other) const;
};

struct HtmlLine {
    double width = 0.75;
    QColor color;
    enum Kind { Solid, Dashed, Dotted, Double };
    Kind kind = Solid;
    bool isHidden = true;
    bool isSeen() const { return !isHidden && width > 0; }
};

struct HtmlTab {
    double at; ///< points
    int kind; ///< as in TxTabStops
};

/// Of an element, with all that it inherits.
struct HtmlStyle {
    std::vector<HtmlTab> tabStops;
    HtmlFont font;
    int alignment = 0; ///< TxAlign; 0: not said
    double left = 0, firstLine = 0, outerLeft = 0;
    int listLevel = 0; ///< from 1
    int heading = 0; ///< as in HtmlParagraph
    enum { Bullets = -1, NoSigns = -2 };
    int numbering = Bullets; ///< or as files count schemes: 3 is "1."
    int firstNumber = 1;
    bool toLeft = false; ///< people read it that way
    bool keepsBlanks = false, keepsLines = false;
    bool isDocument = false; ///< its no-break blanks are what people typed
    bool isListSign = false; ///< a bullet or number that somebody wrote as text
    bool hasGrid = false; ///< lines around each cell
    double room = 825; ///< that shares of widths count from; most of a slide

    // Of the element alone
    bool isHidden = false, isListItem = false;
    bool isBlock = false, holdsBlocks = false; ///< whatever its name says
    bool isLifted = false, isClipped = false; ///< out of its line; down to nothing
    double raise = 0; ///< above its line, points
    int tabs = 0; ///< that its text stands for
    double width = 0, height = 0;
    QColor background;
    int pattern = 0; ///< drawing::PresetPattern, on the background
    QColor patternColor;
    int anchor = -1; ///< drawing::TextAnchoringType
    double padding[4] = { -1, -1, -1, -1 }; ///< left, top, right, bottom
    HtmlLine lines[4]; ///< in the same order

    HtmlStyle inherited() const;
    /// Nobody sees it, but programs read it out.
    bool isForListeners() const { return isLifted && (isClipped || (width > 0 && width < 1)); }
};

/// Rules for elements, classes and ids, also inside of others. Those of other kinds are left out.
class KImportProperty {
public:
    /// Knows how elements usually look.
    KImportProperty();
    void add(const QString &rules);
    /// What selectors may call an element: "td", ".total", "td.total" or "#top". Later ones count more.
    static QStringList namesOf(const QString &element, const QString &classes, const QString &id);
    /// names: of the element. around: those of each around it, the innermost first; asked for when a rule needs them.
    using Around = std::vector<QSet<QString>>;
    void apply(HtmlStyle *style, const QStringList &names, const std::function<Around()> &around) const;
    /// As the attribute "style" has them.
    static void applyDeclarations(HtmlStyle *style, const QString &declarations);

private:
    struct InnerRule {
        QStringList around;
        QString declarations;
    };
    QHash<QString, QString> m_rules; ///< declarations by selector
    QHash<QString, std::vector<InnerRule>> m_innerRules; ///< by the last selector
    mutable qint64 m_letters = 0; ///< of the declarations used so far: thousands of rules may be meant for each of thousands of elements
};

/// As office programs call a drawing::PresetPattern in their markup; empty for those that they don't know there.
QString cssPattern(int pattern);

/// Invalid for what is no colour or can't be seen. Tints are as they look on a white page.
QColor parseCssColor(const QString &value);
