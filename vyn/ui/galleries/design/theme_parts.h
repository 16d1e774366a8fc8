#pragma once
// Other colours, fonts or effects for a design that else stays as it is.
#include "core/app/gallery/preview_gallery.h"

struct ISlideBase;

class KxVynThemePartCommand : public KPreviewGalleryCommand {
    Q_OBJECT
public:
    void update() override;
    void beforePopup() override;

protected:
    KxVynThemePartCommand(QObject *host, QObject *parent);
    /// Before each opening.
    virtual void refill() { }
    virtual bool isIn(ISlideBase *page, int index) const = 0;
};

/// Other lines, fills and shadows for all shapes that take theirs from the theme.
class KxVynThemeEffectsCommand : public KxVynThemePartCommand {
    Q_OBJECT
public:
    KxVynThemeEffectsCommand(QObject *host, QObject *parent);

protected:
    QString step() const override { return tr("Theme Effects"); }
    void apply(int index) override;
    bool isIn(ISlideBase *page, int index) const override;
};

/// Sets of colours or fonts, those of the user first.
class KxVynThemeSetCommand : public KxVynThemePartCommand {
    Q_OBJECT
protected:
    KxVynThemeSetCommand(QObject *host, QObject *parent, bool forColors);
    void refill() override;
    bool isPreviewWhole() const override { return false; }
    void apply(int index) override;
    bool isIn(ISlideBase *page, int index) const override;

private:
    const bool m_forColors;
};

class KxVynThemeColorsCommand : public KxVynThemeSetCommand {
    Q_OBJECT
public:
    KxVynThemeColorsCommand(QObject *host, QObject *parent);

protected:
    QString step() const override { return tr("Color Scheme"); }
};

class KxVynThemeFontsCommand : public KxVynThemeSetCommand {
    Q_OBJECT
public:
    KxVynThemeFontsCommand(QObject *host, QObject *parent);

protected:
    QString step() const override { return tr("Theme Fonts"); }
};
