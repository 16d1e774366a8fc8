#pragma once
// Galleries of drawing: forms, ready-made looks, lines, looks of text. What lies under the pointer shows in the document.
#include "core/app/gallery/effect_presets.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/preview.h"
#include "core/drawing/format_item.h"

/// All preset forms. The core command draws the chosen one.
class KxGalleryShapesCommand : public KxGalleryCommand {
    Q_OBJECT
    Q_PROPERTY(QString section MEMBER m_section) ///< its English title; empty: all of them
    Q_PROPERTY(bool forms MEMBER m_hasOnlyForms) ///< without lines and text boxes, which no shape can become
public:
    Q_INVOKABLE KxGalleryShapesCommand(QObject *host, QObject *parent);
    static KGalleryAbstractModel *createModel(KxGalleryShapesCommand *command);
    const QString &section() const { return m_section; }
    bool hasOnlyForms() const { return m_hasOnlyForms; }
    void copyProperties(KCommand *target) override;
    void beforePopup() override;
    void zavUpdate(IActionTarget *target) override;
    /// The form, with the flags that the drawing tools know.
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;

protected Q_SLOTS:
    virtual void on_indexClicked(int index);
    /// The tool stays on.
    virtual void on_indexDblClicked(int index);

protected:
    void onIndexClicked(int index) override { on_indexClicked(index); }
    int m_shape = -1;

private:
    QString m_section;
    bool m_hasOnlyForms = false;
};

/// A gallery that formats the selection itself, and shows the entry under the pointer in the document meanwhile.
class KFormatGalleryCommand : public KxStylesGalleryCommand {
    Q_OBJECT
public:
    KFormatGalleryCommand(QObject *host, QObject *parent, bool text);
    void update() override;

protected Q_SLOTS:
    virtual void on_indexHovered(int index);
    virtual void on_doPreview(const QVariantList &arguments);

protected:
    void setModel(KGalleryAbstractModel *model);
    void onIndexClicked(int index) override;
    virtual void applyTo(FormatItem &item, int index) = 0;
    /// Who in a group is formatted.
    virtual FormatReach reach() const { return FormatReach::Members; }
    virtual QString stepName() const = 0;
    /// The selection is of the kind that the gallery is for.
    virtual bool isSupportedSelection() { return true; }

    void setTextual(bool text) { m_text = text; }
    /// What the gallery formats now; null when there is nothing.
    FormatTargetPtr target() const;

private:
    KTransPreviewEx *m_preview;
    bool m_text;
};

/// The ready-made styles of shapes.
class KxShapeStylesCommand : public KFormatGalleryCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxShapeStylesCommand(QObject *host, QObject *parent);
    void update() override;
    void beforePopup() override;

protected:
    void applyTo(FormatItem &item, int index) override;
    QString stepName() const override { return tr("Shape Style"); }

private:
    /// Marks the style that the first shape has.
    void markCurrent();
};

/// Weights of lines, in points, as the description lists them.
class KxLineStyleStaticGalleryCommand : public KxStaticGalleryCommand {
    Q_OBJECT
public:
    using KxStaticGalleryCommand::KxStaticGalleryCommand;
    /// The entry of a weight; -1 when none has it.
};

/// Fills, outlines and effects for letters.
class KxWordArtStylesCommand : public KFormatGalleryCommand {
    Q_OBJECT
public:
    struct Style {
        drawing::Fill fill;
        drawing::Outline line;
        drawing::EffectList effects;
    };
    static const QVector<Style> &styles();

    Q_INVOKABLE KxWordArtStylesCommand(QObject *host, QObject *parent);

protected:
    void applyTo(FormatItem &item, int index) override;
    QString stepName() const override { return tr("Format WordArt"); }
    /// Formats the text of the selection; the program may know better which text.
    virtual void applyWordArtStyle(int index);
    void onIndexClicked(int index) override;
};

/// Puts new text with the chosen look on the slide.
class KxWordArtInsertCommand : public KxWordArtStylesCommand {
    Q_OBJECT
public:
    using KxWordArtStylesCommand::KxWordArtStylesCommand;
    void update() override { KxStylesGalleryCommand::update(); }

protected:
    void on_indexHovered(int) override { } // there is nothing yet to show it on
    void onIndexClicked(int index) override;
};

/// Shadows, reflections, glows or soft edges of shapes or their text, as the description says.
class KxEffectGalleryCommand : public KFormatGalleryCommand {
    Q_OBJECT
    Q_PROPERTY(QString effect READ effect WRITE setEffect)
public:
    Q_INVOKABLE KxEffectGalleryCommand(QObject *host, QObject *parent);
    QString effect() const { return m_effect; }
    /// "shadow", "reflection", "glow", "softEdges"; with "text " before it for letters.
    void setEffect(const QString &effect);
    void beforePopup() override;

protected:
    void applyTo(FormatItem &item, int index) override;
    FormatReach reach() const override { return FormatReach::AsSelected; }
    QString stepName() const override { return tr("Shape Effects"); }

private:
    QString m_effect;
    std::vector<KEffectPreset> m_presets;
};

/// Text bent to a form.
class KGalleryFontEffectCommand : public KFormatGalleryCommand {
    Q_OBJECT
public:
    using KFormatGalleryCommand::KFormatGalleryCommand;
};
class KFontTransformCommand : public KGalleryFontEffectCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KFontTransformCommand(QObject *host, QObject *parent);

protected:
    void onIndexClicked(int index) override;
    void applyTo(FormatItem &item, int index) override;
    QString stepName() const override { return tr("Text Transform"); }
};

/// Letters bent to a warp, as an entry.
KGalleryModelAbstractItem *createWarpItem(KGalleryAbstractModel *model, int warp);
/// All warps after an entry that takes the warp away; the warp of an entry, 0 for that one.
void addWarpItems(KGalleryAbstractModel *model);
int warpAt(int index);
int indexOfWarp(int warp);
void setWarp(FormatItem &item, int warp);
