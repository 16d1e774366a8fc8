#pragma once
// Boxes of ready-made looks in the headings of groups.
#include "core/app/gallery/effect_presets.h"
#include "core/app/gallery/gallery_combo.h"

class KxFormatGroupContent;
class KxFormatGroupContent_Fill;

class KxGalleryFormatCombobox : public KGalleryComboBox {
    Q_OBJECT
public:
    explicit KxGalleryFormatCombobox(KxFormatGroupContent *content, QWidget *parent = nullptr);
    KxFormatGroupContent *content() const { return m_content; }
    QSize sizeHint() const override;
    /// The look of the first shape, small.
    virtual void paintFace(QPainter *painter, const QRect &rect) { }

protected:
    QPointer<KxFormatGroupContent> m_content;
};

/// Presets that change one kind of effect. The entries are painted as they will look.
class KxPresetsCombobox : public KxGalleryFormatCombobox {
    Q_OBJECT
public:
    KxPresetsCombobox(bool text, KxFormatGroupContent *content, KEffectKind kind, QWidget *parent = nullptr);
    /// The effects that the choice starts from.
    virtual drawing::EffectList getShapeEffect();
    void paintFace(QPainter *painter, const QRect &rect) override;
    bool isText() const { return m_text; }
    void showPopup() override;

protected:
    void itemChosen(int index) override;
    virtual void applyEffect(const std::function<void(drawing::EffectList &)> &change);

private:
    std::vector<KEffectPreset> m_presets;
    bool m_text;
};

class KxShadowCombobox : public KxPresetsCombobox {
    Q_OBJECT
public:
    KxShadowCombobox(bool text, KxFormatGroupContent *content, QWidget *parent = nullptr);
};
class KxReflectionCombobox : public KxPresetsCombobox {
    Q_OBJECT
public:
    KxReflectionCombobox(bool text, KxFormatGroupContent *content, QWidget *parent = nullptr);
};
class KxGlowCombobox : public KxPresetsCombobox {
    Q_OBJECT
public:
    KxGlowCombobox(bool text, KxFormatGroupContent *content, QWidget *parent = nullptr);
};
class KxSoftEdgesCombobox : public KxPresetsCombobox {
    Q_OBJECT
public:
    KxSoftEdgesCombobox(bool text, KxFormatGroupContent *content, QWidget *parent = nullptr);
};

/// Fills: none, theme colours, gradients, patterns, textures, the slide's background.
class KxPrstFillModel : public KGalleryAbstractModel {
    Q_OBJECT
public:
    using KGalleryAbstractModel::KGalleryAbstractModel;
    bool prepareItems() override;
    /// The fill of an entry; null for others.
    drawing::Fill fillAt(int index) const { return m_fills.value(index); }
    /// The ready-made texture of an entry, from 1; 0 for others.
    int textureAt(int index) const { return m_textures.value(index); }

private:
    void _addThemeColors();
    void _addGradient();
    void _addPattern();
    void _addPicTexture();
    void addPlain(const drawing::Fill &fill, const QString &name);
    void addFill(const drawing::Fill &fill, const QString &name, bool newLine);

    QHash<int, drawing::Fill> m_fills;
    QHash<int, int> m_textures;
};

class KxPrstFillCombobox : public KxGalleryFormatCombobox {
    Q_OBJECT
public:
    /// content: a group of fills
    KxPrstFillCombobox(KxFormatGroupContent *content, QWidget *parent);
    void paintFace(QPainter *painter, const QRect &rect) override;
    void showPopup() override;

protected:
    void itemChosen(int index) override;

private:
    KxFormatGroupContent_Fill *group() const;
    KxPrstFillModel *const m_fills;
};

/// Warps of text.
class KxTextTransformCombobox : public KxGalleryFormatCombobox {
    Q_OBJECT
public:
    explicit KxTextTransformCombobox(KxFormatGroupContent *content, QWidget *parent = nullptr);
    /// 0: no warp, else a preset from 1.
    virtual void applyTextTransform(int index);
    virtual void updateTransCombox();

protected:
    void itemChosen(int index) override;
    void showEvent(QShowEvent *event) override;
};
