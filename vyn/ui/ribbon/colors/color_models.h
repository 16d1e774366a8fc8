/*
 * Declares the models that supply colours to the galleries. kxVynColorModel does the work for the
 * theme-based ones, and its subclasses merely choose a type, whether gradients are offered and the
 * text of the entry that removes the colour. KPaletteColorModel and KxVynHighlightColorModel stand
 * apart from it: their items are made once and have a fixed size.
 */
#pragma once
// What the drop-downs of the colour buttons offer.
#include "core/app/gallery/colors.h"

/// Theme, standard, gradient and recent colours, and one entry that takes the colour away.
class kxVynColorModel : public KxColorModel {
public:
    int modelType() const override { return m_type; }
    void updateDynamicPart() override;
    // Leaves the index at -1, by which report() tells a showing from a click.
    void on_galleryView_show() override { report("listdisplay"); }
    bool clickIndex(int index) override;

protected:
    // An empty noColor leaves out the entry that takes the colour away.
    kxVynColorModel(int type, bool gradients, const QString &noColor);

private:
    /// For the operation log, see ZDcInfoC.
    void report(const char *event, int index = -1) const;

    int m_type;
    // Set for good by the subclass; the inherited m_hideGradient can still hide the gradients of a
    // model that has them.
    bool m_gradients;
    QString m_noColor;
};

class KxVynFillColorModel : public kxVynColorModel {
public:
    KxVynFillColorModel()
        : kxVynColorModel(Fill, true, tr("No Color"))
    {
    }
};

class KxVynLineColorModel : public kxVynColorModel {
public:
    KxVynLineColorModel()
        : kxVynColorModel(Line, true, tr("No Line"))
    {
    }
};

// Offers no gradients, and report() passes over its type, so its use is not logged.
class KxVynTableBorderColorModel : public kxVynColorModel {
public:
    KxVynTableBorderColorModel()
        : kxVynColorModel(TableBorder, false, tr("No Line"))
    {
    }
};

/// Its recent colours are those of texts.
class KxVynFontColorModel : public kxVynColorModel {
public:
    KxVynFontColorModel()
        : kxVynColorModel(Font, true, tr("No Fill"))
    {
    }
};

class KxVynFontOutlineColorModel : public kxVynColorModel {
public:
    KxVynFontOutlineColorModel()
        : kxVynColorModel(FontOutline, false, tr("No Outline"))
    {
    }
};

class KxVynShadowColorModel : public kxVynColorModel {
public:
    KxVynShadowColorModel()
        : kxVynColorModel(Shadow, false, tr("No Color"))
    {
    }
};

class KxVyn3DColorModel : public kxVynColorModel {
public:
    KxVyn3DColorModel()
        : kxVynColorModel(ThreeD, false, tr("No Color"))
    {
    }
};

/// A few colours that never change.
class KPaletteColorModel : public KxColorModel {
public:
    KPaletteColorModel(int type, int columns, std::vector<QRgb> colors);
    int modelType() const override { return m_type; }
    bool isFixedSize() const override { return true; }
    bool prepareItems() override;
    // May be called any number of times, as prepareItems() adds items only to an empty model.
    void updateDynamicPart() override { prepareItems(); }

private:
    const int m_type;
    const std::vector<QRgb> m_colors;
};

/// Fifteen marker colours.
class KxVynHighlightColorModel : public KxColorModel {
public:
    KxVynHighlightColorModel();
    int modelType() const override { return Highlight; }
    bool isFixedSize() const override { return true; }
    bool prepareItems() override;
    // Nothing here depends on the theme or on recent use, so the list stays as prepareItems() made
    // it.
    void updateDynamicPart() override { }
    /// Markers are never see-through.
    int putIndexByThemeClr(const KThemeColorItem &color, bool noColor) override;
};
