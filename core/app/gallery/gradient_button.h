#pragma once
// Buttons that choose how a gradient runs, with samples in the colours that are set.
#include "core/app/gallery/gallery_model.h"
#include "core/app/gallery/gradient_stops.h"

#include <QToolButton>

enum KGradientKind : int { LinearGradient = 0, PathGradient = 1, RadialGradient = 2, RectangularGradient = 3 };

/// The ways a kind of gradient can run.
class KxGradientModel : public KGalleryAbstractModel {
    Q_OBJECT
public:
    KxGradientModel(int kind, QObject *parent);
    int kind() const { return m_kind; }
    void setGradientStopsListFunc(const std::function<KGradientStopsList()> &stops) { m_stops = stops; }
    KGradientStopsList stops() const;
    /// Degrees of a linear entry.
    static int angleOf(int index);
    /// Where the last colour lies, as insets of the shape; for entries of radial and rectangular gradients.
    static drawing::RelativeRectangle focusOf(int index);
    static int indexOfFocus(const drawing::RelativeRectangle &focus);
    /// Makes a gradient run this way; its colours stay.
    static void apply(drawing::Fill &fill, int kind, int index);
    static int kindOf(const drawing::Fill &fill);

private:
    int m_kind;
    std::function<KGradientStopsList()> m_stops;
};

class KFormatPopupButton : public QToolButton {
    Q_OBJECT
public:
    explicit KFormatPopupButton(QWidget *parent = nullptr);
    void setKind(int kind);
    KxGradientModel *model() const { return m_model; }
    /// 1: the chosen one.
    int state() const { return isChecked(); }
    void setState(int state) { setChecked(state); }
    void clearSelectItem();

Q_SIGNALS:
    void indexClicked(int index);

protected:
    void paintEvent(QPaintEvent *event) override;
    void nextCheckState() override { }

private:
    void openPopup();
    KxGradientModel *m_model = nullptr;
    int m_kind = PathGradient;
};

/// A null icon: the button draws a sample.
void initGradientButton(KFormatPopupButton *button, int kind, const QString &icon = QString());
