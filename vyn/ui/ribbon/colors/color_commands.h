#pragma once
// Split buttons of the ribbon that colour what is selected: the face applies the colour that was chosen last.
#include "vyn/commands/shapes/shape_colors.h"

/// Buttons of one kind share their last colour, in all windows.
class KxVynColorCommand : public KxColorCommand {
    Q_OBJECT
public:
    KThemeColorItem lastColor() const override { return ColorTarget::lastOf(m_kind); }
    void setLastColor(const KThemeColorItem &color) override { ColorTarget::lastOf(m_kind) = color; }
    void update() override;
    QWidget *createExtendedWidget(QWidget *parent) override;

protected:
    KxVynColorCommand(QObject *host, QObject *parent, KxColorModel *model);
    /// The selection is something that this button colours.
    virtual bool fitsSelection() const { return true; }

private:
    void noteCaller(const QWidget *parent);

    int m_kind;
};

class KxVynFontColorCommand : public KxVynColorCommand {
public:
    KxVynFontColorCommand(QObject *host, QObject *parent);
    void putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor) override;

protected:
    bool fitsSelection() const override;
};
class KxVynHighlightColorCommand : public KxVynColorCommand {
public:
    KxVynHighlightColorCommand(QObject *host, QObject *parent);

protected:
    bool fitsSelection() const override;
};
class KxVynFontOutlineCommand : public KxVynColorCommand {
public:
    KxVynFontOutlineCommand(QObject *host, QObject *parent);
};
class KxVynFillColorCommand : public KxVynColorCommand {
public:
    KxVynFillColorCommand(QObject *host, QObject *parent);
};
/// Goes away for a line, which has nothing to fill.
class KxVynFillColorLineExcludedCommand : public KxVynFillColorCommand {
public:
    using KxVynFillColorCommand::KxVynFillColorCommand;
    void update() override;
};
class KxVynLineColorCommand : public KxVynColorCommand {
public:
    KxVynLineColorCommand(QObject *host, QObject *parent);
};
class KxVynShadowColorCommand : public KxVynColorCommand {
public:
    KxVynShadowColorCommand(QObject *host, QObject *parent);
};
class KxVyn3DColorCommand : public KxVynColorCommand {
public:
    KxVyn3DColorCommand(QObject *host, QObject *parent);
};

// For shapes inside a diagram, which know no gradients.
class KxVynSAFillColorCommand : public KxVynFillColorCommand {
public:
    KxVynSAFillColorCommand(QObject *host, QObject *parent);

protected:
    bool fitsSelection() const override;
};
class KxVynSALineColorCommand : public KxVynLineColorCommand {
public:
    KxVynSALineColorCommand(QObject *host, QObject *parent);

protected:
    bool fitsSelection() const override;
};
class KxVynSAFontColorCommand : public KxVynFontColorCommand {
public:
    KxVynSAFontColorCommand(QObject *host, QObject *parent);
};
