#pragma once
// Other colours or other fonts for a design that else stays as it is.
#include "core/app/gallery/preview_gallery.h"

struct ITheme;

class KxVynThemePartCommand : public KPreviewGalleryCommand {
    Q_OBJECT
public:
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    /// part: KOfferedDesign::Parts; 0 for a gallery with entries of its own.
    KxVynThemePartCommand(QObject *host, QObject *parent, int part, const QString &step);
    virtual void applyTo(ITheme *theme, int index) const;
    virtual bool isIn(ITheme *theme, int index) const;
    QString step() const override { return m_step; }
    void apply(int index) override;

private:
    const int m_part;
    const QString m_step;
};

/// Other lines, fills and shadows for all shapes that take theirs from the theme.
class KxVynThemeEffectsCommand : public KxVynThemePartCommand {
    Q_OBJECT
public:
    KxVynThemeEffectsCommand(QObject *host, QObject *parent);

protected:
    void applyTo(ITheme *theme, int index) const override;
    bool isIn(ITheme *theme, int index) const override;
};

class KxVynThemeColorsCommand : public KxVynThemePartCommand {
    Q_OBJECT
public:
    KxVynThemeColorsCommand(QObject *host, QObject *parent);
};

class KxVynThemeFontsCommand : public KxVynThemePartCommand {
    Q_OBJECT
public:
    KxVynThemeFontsCommand(QObject *host, QObject *parent);
};
