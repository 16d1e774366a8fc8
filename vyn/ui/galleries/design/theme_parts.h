#pragma once
// Other colours or other fonts for a design that else stays as it is.
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/preview.h"

class KxVynThemePartCommand : public KxGalleryCommand {
    Q_OBJECT
public:
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    /// part: KOfferedDesign::Parts.
    KxVynThemePartCommand(QObject *host, QObject *parent, int part, const QString &step);
    void onIndexClicked(int index) override;

private:
    void apply(int index);
    void hover(int index);

    const int m_part;
    const QString m_step;
    KTransPreviewEx *m_preview;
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
