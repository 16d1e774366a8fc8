#pragma once
// Colours to choose from: of the theme, standard ones and those used lately.
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/drawing/fill.h"

#include <QHash>

#include <functional>

/// A colour that may stand for one of the theme.
class KThemeColorItem : public drawing::Color {
public:
    KThemeColorItem() = default;
    KThemeColorItem(const drawing::Color &color)
        : drawing::Color(color)
    {
    }
    KThemeColorItem(const QColor &color, bool automatic = false)
        : drawing::Color(fromQColor(color, automatic))
    {
    }
    KThemeColorItem(int schemeIndex, double transparency);

    /// As it looks in the active presentation.
    QColor toQColor() const;
    double getTransparency() const { return 1 - opacity(); }
    void setTransparency(double transparency) { setOpacity(1 - transparency); }
};
Q_DECLARE_METATYPE(KThemeColorItem)

/// A list of colours that others keep; positions count from 1.
struct IExtraColors : IUnknown {
    virtual int Count() = 0;
    virtual HRESULT Add(const QColor &color) = 0;
    virtual QColor Item(int index) = 0;
};
Z_NAMED_IID(IExtraColors)

class KxColorItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    using KGalleryModelAbstractItem::KGalleryModelAbstractItem;
    KThemeColorItem getColor() const { return m_color; }
    void setColor(const KThemeColorItem &color) { m_color = color; }
    QString spokenName() const override { return detail().isEmpty() ? m_color.toQColor().name() : detail(); }
    QSize sizeHint(ViewType type) const override;
    void drawItem(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    KThemeColorItem m_color;
};

class KxNoColorItem : public KGalleryModelButtonItem {
    Q_OBJECT
public:
    KxNoColorItem(const QString &text, KGalleryAbstractModel *model);
};

/// Has no swatch where what it stands for isn't one colour.
class KxAutoColorItem : public KGalleryModelButtonItem {
    Q_OBJECT
public:
    explicit KxAutoColorItem(KGalleryAbstractModel *model);
    KThemeColorItem getColor() const { return m_color; }
    void setColor(const KThemeColorItem &color) { m_color = color; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    KThemeColorItem m_color;
};

/// A prepared gradient; the index tells which.
class KxGradientFillItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    using KGalleryModelAbstractItem::KGalleryModelAbstractItem;
    void setStops(const drawing::GradientStops &stops) { m_stops = stops; }
    /// From top to bottom.
    drawing::Fill toFill() const;
    QSize sizeHint(ViewType type) const override;
    void drawItem(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    drawing::GradientStops m_stops;
};

class KxSeparatorItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    explicit KxSeparatorItem(KGalleryAbstractModel *model);
    QSize sizeHint(ViewType type) const override;
    void drawItem(QPainter *painter, const QRect &rect, ViewType type) override;
    bool isSelectable() const override { return false; }
};
using KxTextItem = KGalleryModelTitleItem;

class KxColorModel : public KGalleryAbstractModel {
    Q_OBJECT
public:
    enum ModelType { Fill, Line, Font, Highlight, FontOutline, Shadow, ThreeD, Ink, TableBorder = 14, Background = 15, Guides = 18 };

    KxColorModel(IKApplication *application, QObject *parent);

    virtual int modelType() const { return Fill; }
    bool prepareItems() override;
    /// The parts that follow the presentation; runs at every drop-down.
    virtual void updateDynamicPart();
    virtual void hideGradientFillEntrance(bool hide) { m_hideGradient = hide; }
    /// Marks the entry of a colour; its index, or -1.
    virtual int putIndexByThemeClr(const KThemeColorItem &color, bool noColor);
    int checkColor(const KThemeColorItem &color) { return putIndexByThemeClr(color, false); }

    bool _isInRecentColor(const QColor &color) const;
    void clearRecentColor();
    KxGradientFillItem *getStardardGradient(const KThemeColorItem &first, const KThemeColorItem &second) const;
    /// The twelve colours of the active presentation's theme; those of a blank one while none is open.
    static QVector<QColor> themeColors();
    /// The colours of the theme with their lighter and darker forms, row by row.
    static void forEachThemeColor(const std::function<void(const KThemeColorItem &, const QString &name)> &visit);
    static void forEachStandardColor(const std::function<void(const KThemeColorItem &, const QString &name)> &visit);

protected:
    // Each replaces what it added before, at the same place.
    void _addThemeClrs();
    void _addStandardClrs();
    void _addGradient();
    /// Those that people took for the presentation, beside the ones above.
    void _addRecentClrs();
    void _addNoColor(const QString &text);
    /// Adds the newest of a list to the recent colours, up to `limit` in all.
    void _transformExtraClrs(IExtraColors *colors, int limit);

    bool m_prepared = false, m_hideGradient = false;

private:
    enum Section { NoColorSection, ThemeSection, StandardSection, GradientSection, RecentSection, SectionCount };
    /// Where the section begins, without what it held.
    int emptySection(Section section);
    void put(Section section, int at, KGalleryModelAbstractItem *item);
    KxColorItem *swatch(const KThemeColorItem &color, const QString &name, bool newLine);

    QVector<QPointer<KGalleryModelAbstractItem>> m_sections[SectionCount];
    QVector<Section> m_order;
};

/// A split button with a colour: the face applies the last one, the arrow opens the choice.
class KxColorCommand : public KxGalleryCommand {
    Q_OBJECT
    Q_PROPERTY(int colorType READ colorType WRITE setColorType)
public:
    Q_INVOKABLE KxColorCommand(QObject *host, QObject *parent);

    /// Makes a model of its own when no class above did: a KxColorModel::ModelType.
    int colorType() const { return m_type; }
    void setColorType(int type);

    QWidget *createPocketWidget(QWidget *parent) override;
    QWidget *createExtendedWidget(QWidget *parent) override;
    void onTriggered() override;
    bool isTriggerable() const override { return true; }
    void zavUpdate(IActionTarget *) override { }
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;

    /// The bar under the icon.
    virtual void updateColorIcon(const QColor &color);
    /// Gives the selection a colour, as one undo step.
    virtual void putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor);
    virtual void applyGradient(int index);
    /// The colour of an entry; false for entries that are none.
    bool getColorItem(KThemeColorItem &color, bool &noColor, int index) const;
    virtual int getFormatOptionType() const { return 0; }
    /// The colour that the face applies; an empty one takes the colour away.
    virtual KThemeColorItem lastColor() const { return m_last; }
    virtual void setLastColor(const KThemeColorItem &color) { m_last = color; }

protected Q_SLOTS:
    void onIndexClicked(int index) override;

private:
    int m_type = -1;
    KThemeColorItem m_last;
    QColor m_bar;
};

/// A colour as argument of the core's commands: theme colours by number, others as 0xAARRGGBB, 0 for none.
ZVALUE toCommandColor(const KThemeColorItem &color, bool noColor);

// Colour of the selection's text or shapes, as one undo step. E_NOTIMPL when nothing fitting is selected: the core
// command behind the button may know better, as at a caret.
HRESULT PutFontColor(const KThemeColorItem &color, bool noColor);
HRESULT PutHighlightColor(const KThemeColorItem &color, bool noColor);
HRESULT PutFillColor(const KThemeColorItem &color, bool noColor);
HRESULT PutLineColor(const KThemeColorItem &color, bool noColor);
HRESULT PutFontOutlineColor(const KThemeColorItem &color, bool noColor);
HRESULT PutShadowColor(const KThemeColorItem &color, bool noColor);
HRESULT PutThreeDColor(const KThemeColorItem &color, bool noColor);
