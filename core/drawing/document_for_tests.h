/*
 * Builds a small working document: global data with a data layer and a theme, a transaction tool
 * and a drawing manager on that same layer, and one shape tree. The constructor's order matters,
 * as the tool and the manager need the layer and the tree needs the manager. Tests then place
 * shapes with add() and change the theme through its public members, from which it answers.
 */
#pragma once
// A document with one drawing, an undo history and a theme, for tests.
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"
#include "core/layer/history_for_tests.h"
#include "core/layer/root_model.h"
#include "core/store/data_layer.h"

namespace drawing {

class TestTheme : public IThemeAgent {
public:
    ThemeColorScheme colors;
    ThemeFormatScheme formats;
    SchemeColorMapping mapping;
    // The slots are indexed directly by `which`, so 0 to 2 are the valid values.
    std::unique_ptr<ThemeDefObject> defaults[3];

    TestTheme()
    {
        constexpr unsigned rgb[] = { 0x000000, 0xFFFFFF, 0x44546A, 0xE7E6E6, 0x4472C4, 0xED7D31, 0xA5A5A5, 0xFFC000,
            0x5B9BD5, 0x70AD47, 0x0563C1, 0x954F72 };
        // The position in the table is the SchemeColor number: entry 4, 0x4472C4, becomes the
        // colour of SchemeColor(4).
        for (int i = 0; i < 12; ++i)
            colors.setColor(Color::SchemeColor(i), Color::fromRgb(rgb[i]));
        // Half a point, one point and one and a half points in EMU, at 12700 to the point. Each
        // round adds one line, one fill and one effect, so the three lists stay equally long.
        for (double width : { 6350, 12700, 19050 }) {
            Outline line;
            line.setWidth(width);
            // The placeholder stands for the colour that a shape's style reference brings along,
            // so one entry serves every accent.
            line.setFill(Fill(Color(Color::PlaceholderColor)));
            formats.addLine(line);
            formats.addFill(Fill(Color(Color::PlaceholderColor)));
            formats.addEffect(EffectList::defaultEffect());
        }
    }
    Fill fillAt(int index) override { return formats.fillAt(index); }
    Outline lineAt(int index) override { return formats.lineAt(index); }
    EffectList effectAt(int index) override { return formats.effectAt(index); }
    Shape3D shape3dAt(int index) override { return formats.shape3dAt(index); }
    Scene3D scene3dAt(int index) override { return formats.scene3dAt(index); }
    SchemeColorInterpreter colorInterpreter() override { return { &colors, &mapping }; }
    const ThemeColorScheme *colorScheme() override { return &colors; }
    const ThemeFontScheme *fontScheme() override { return nullptr; }
    const ThemeFormatScheme *formatScheme() override { return &formats; }
    // The slot keeps ownership; the pointer is valid until setThemePart changes the same slot.
    const ThemeDefObject *getThemePart(int which) override { return defaults[which].get(); }
    void setThemePart(int which, const ThemeDefObject *part) override
    {
        // Stores a copy, made before the old part goes, so even the pointer from getThemePart may
        // be passed. Null empties the slot, and the shape factory then uses its built-in look.
        defaults[which] = part ? std::make_unique<ThemeDefObject>(*part) : nullptr;
    }
    // The setters for whole schemes do nothing; a test changes colors, formats and mapping
    // directly.
    void setColorScheme(ThemeColorScheme *) override { }
    void setFontScheme(ThemeFontScheme *) override { }
    void setFormatScheme(ThemeFormatScheme *) override { }
    void applyTheme(ITheme *, int) override { }
    const ThemeBaseStyles *themeElements() override { return nullptr; }
    const SchemeColorMapping *schemeColorMapping() override { return &mapping; }
    void setHyperlinkScheme(ThemeHyperlinkScheme *) override { }
    const ThemeHyperlinkScheme *hyperlinkScheme() override { return nullptr; }
};

class TestDocument : public AbstractRootModel {
public:
    explicit TestDocument(ShapeTree *fresh = new ShapeTree)
    {
        struct Data : AbstractGlobalData {
            using AbstractGlobalData::AbstractGlobalData;
            // The layer is a plain pointer, so the reference from _zav_CreateDataLayer is given
            // back here.
            ~Data() override { layer->Release(); }
            IKDataLayer *getDataLayer() override { return layer; }
            IThemeAgent *getThemeAgent() override { return &theme; }
            IKDataLayer *layer = nullptr;
            TestTheme theme;
        };
        auto data = std::make_shared<Data>(this);
        _zav_CreateDataLayer(&data->layer);
        m_globalData = data;
        // A plain pointer into the global data, valid as long as that lives; m_globalData shares
        // its ownership.
        theme = &data->theme;
        // Set before the tool gets m_notify, so that a notification finds its document.
        m_notify.document = this;
        _zav_CreateTransactionToolEx(tool.put(), data->layer, nullptr, &m_notify);
        IKDrawingService *service = nullptr;
        CreateDrawingService2(&service);
        service->createDataMgr(data->layer, drawings.put());
        tree = adopt(this, fresh);
        // Must come before the first add(), because a tree needs its manager before its first
        // shape.
        tree->init(drawings.get(), true);
    }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }

    /// A shape at a place in EMU.
    AbstractShape *add(PresetShapeType type, const QRectF &place)
    {
        // The tree makes the shape, the rectangle only places it: QRectF(914400, 0, 1828800,
        // 914400) lies one inch from the left and is two inches wide and one high.
        AbstractShape *shape = tree->createIndividualShape(type);
        shape->setOffset(place.topLeft());
        shape->setExtents(place.size());
        return shape;
    }

    zbase::tv_stdptr<IKTransactionTool> tool;
    zbase::tv_stdptr<IKDrawingDataMgr> drawings;
    ShapeTree *tree;
    TestTheme *theme;

private:
    TestNotify m_notify;
};

}
