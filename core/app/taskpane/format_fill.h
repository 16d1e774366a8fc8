#pragma once
// The fill group: none, one colour, a gradient, a picture or texture, a pattern, the slide's background.
#include "core/app/gallery/gradient_stops.h"
#include "core/app/taskpane/format_pane.h"

class KColorCombobox;
class KCheckBox;
class KDoubleSpinBoxBase;
class KFormatComboBox;
class KFormatPercent;
class KFormatPopupButton;
class KGalleryComboBox;
class KPatternGrid;
class QButtonGroup;
class QDial;

class KxFormatGroupContent_Fill : public KxFormatGroupContent {
    Q_OBJECT
public:
    enum FillType : int { NoFill = 0, SolidFill = 1, GradientFill = 2, PictureFill = 3, PatternFill = 4, BackgroundFill = 5, MixedFill = -1 };

    explicit KxFormatGroupContent_Fill(KxFormattingTp *pane, QWidget *parent = nullptr);

    void initUi() override;

    /// Whether what is selected can have fills of the kind.
    virtual bool offers(drawing::FillType type) const;
    /// The first one's.
    drawing::Fill shownFill() const;
    /// One undo step. Owners: a part of the fill changes, AsSelected: another one takes its place.
    void changeFill(const std::function<void(drawing::Fill &)> &change, FormatReach reach = FormatReach::Owners);
    void changeFill(const std::function<void(drawing::Fill &, FormatItem &)> &change, FormatReach reach = FormatReach::Owners);

    virtual void updateFillType();
    virtual void updateSolidColor();
    void setCurrentFillType(FillType type);
    void setHideBackgroundVisible(bool visible);
    void setHideBackgroundEnable(bool enabled);
    void setHideBackgroundChecked(bool checked);
    /// Whether the list of colours has "Automatic", and the colour that it means.
    void setSolidAuto(bool visible, const QColor &color);
    /// The colour box shows it.
    void setSolidAutoChecked(bool checked);

public Q_SLOTS:
    void onUpdateDataRequest() override;

    // What the controls report. Transparencies and offsets are per cent, angles degrees, tile offsets points.
    virtual void sbSolidTransparencyValueChanged(int value);
    virtual void sbPicAndTextureTransparencyValueChanged(int value);
    virtual void cbFillTypeCurrentIndexChanged(FillType type);
    virtual void cbHideBackgroundStateChanged(int state) { }
    virtual void cbSolidColorCurrentColorChanged(KThemeColorItem color);
    virtual void dialValueChanged(int value);
    virtual void dsbGradientAngleValueChanged(double value);
    virtual void gradientStopsStopAdded(KGradientStopProxy stop, int index);
    virtual void gradientStopsStopRemoved(KGradientStopProxy stop, int index);
    virtual void gradientStopsStopColorChange(int index, KThemeColorItem color);
    virtual void gradientStopsStopPositionChange(int index, double position);
    virtual void gradientStopsStopTransparencyChange(int index, double transparency);
    virtual void gradientStopsStopBrightnessChange(int index, double brightness);
    virtual void cbPatternIndexClicked(int hatch);
    virtual void cbPatternForegroundCurrentColorChanged(KThemeColorItem color);
    virtual void cbPatternBackgroundCurrentColorChanged(KThemeColorItem color);
    virtual void sbPicOffsetLeftValueChanged(int value);
    virtual void sbPicOffsetRightValueChanged(int value);
    virtual void sbPicOffsetTopValueChanged(int value);
    virtual void sbPicOffsetBottomValueChanged(int value);
    virtual void cbTilePicAsTureOrFillCurrentIndexChanged(int index);
    virtual void dsbTilePicOffsetXValueChanged(double value);
    virtual void dsbTilePicOffsetYValueChanged(double value);
    virtual void sbTilePicScaleXValueChanged(double value);
    virtual void sbTilePicScaleYValueChanged(double value);
    virtual void cbPicAlignmentCurrentIndexChanged(int index);
    virtual void cbPicMirrorTypeCurrentIndexChanged(int index);
    virtual void pbFromFileClicked();
    virtual void pbFromClipboardClicked();
    /// One of the ready-made ones, from 1.
    virtual void cbTextureIndexClicked(int texture);
    virtual void gradientLinearItemSelected(int index);
    virtual void gradientRadialItemSelected(int index);
    virtual void gradientRectItemSelected(int index);
    virtual void gradientPathClicked();

protected:
    float m_solidTransparency = 0; ///< per cent

private:
    void showColor(KColorCombobox *box, drawing::Color (*get)(const drawing::Fill &));
    QWidget *solidPage();
    QWidget *gradientPage();
    QWidget *picturePage();
    QWidget *patternPage();
    void writeStops();
    void usePicture(const QString &path, const QImage &image);
    void show(const drawing::Fill &fill);

    QButtonGroup *m_types = nullptr;
    KFitStackedWidget *m_pages = nullptr;
    KCheckBox *m_hideBackground = nullptr;
    KColorCombobox *m_color = nullptr, *m_fore = nullptr, *m_back = nullptr;
    KFormatPercent *m_transparency = nullptr, *m_pictureTransparency = nullptr;
    KGalleryComboBox *m_textures = nullptr;
    KFormatPopupButton *m_gradients[4] {}; ///< linear, radial, rectangle, path
    QDial *m_dial = nullptr;
    KDoubleSpinBoxBase *m_angle = nullptr, *m_tile[4] {}; ///< offset x, y, scale x, y
    KGradientStopsPanel *m_stops = nullptr;
    KCheckBox *m_rotate = nullptr;
    KPatternGrid *m_patterns = nullptr;
    KFormatComboBox *m_tiled = nullptr, *m_alignment = nullptr, *m_mirror = nullptr;
    KDoubleSpinBoxBase *m_offsets[4] {}; ///< left, right, top, bottom
    QWidget *m_stretchRows = nullptr, *m_tileRows = nullptr;
    bool m_showing = false;
};

/// A ready-made texture as an entry of a gallery.
KGalleryModelAbstractItem *createTextureItem(KGalleryAbstractModel *model, int texture);
