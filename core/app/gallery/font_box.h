#pragma once
// Font name and size of the selection, shown in the document while the pointer rests on a choice.
#include "core/app/command/legacy_command.h"
#include "core/app/gallery/gallery_combo.h"
#include "core/app/gallery/preview.h"
#include "core/app/widgets/combo_box.h"

#include <functional>

class KxOnlineFontResumeHelper;
struct IKDocument;

class KxGalleryModelFontItem : public KGalleryModelAbstractItem {
    Q_OBJECT
public:
    KxGalleryModelFontItem(KGalleryAbstractModel *model, const QString &family, int schemeIndex = -1);
    /// Index of a theme font, -1 for ordinary ones.
    int schemeIndex() const { return m_scheme; }
    QString family() const { return m_family; }
    /// What a text gets: for a theme font its reference, so that it follows the theme.
    QString value() const;
    QSize sizeHint(ViewType type) const override;
    void drawContent(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    QString m_family;
    int m_scheme;
};

/// All families, each drawn in its own face: first those of the theme, then those of the document.
class KxGalleryFontComboBox : public KGalleryComboBox {
    Q_OBJECT
public:
    explicit KxGalleryFontComboBox(QWidget *parent = nullptr);

    virtual void updateThemeFonts() { }
    /// Applies a font that has to be fetched first.
    virtual KxOnlineFontResumeHelper *createResumeHelper(QObject *parent);
    virtual QStringList getDocumentFonts(IKDocument *) { return {}; }
    /// Ignores the case of letters; null when there is no such font. Of several, the one whose use is that of the text.
    KxGalleryModelFontItem *findElemInAllFontList(const QString &family) const;
    void showPopup() override;
    QSize sizeHint() const override;

public Q_SLOTS:
    void setCurrentText(const QString &family, bool force = false);
    virtual void setSchemeFont(const QString &family, qint32 schemeIndex, bool force = false);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void fill();
    void commitText();
    /// The keys stay where they are.
    void takeText();
    QString m_shown;
    int m_scheme = -1; ///< which font of the theme that is, as items count them
};

class KxGalleryFontPreviewComboBox : public KxGalleryFontComboBox {
    Q_OBJECT
public:
    using KxGalleryFontComboBox::KxGalleryFontComboBox;
};

/// Shows the entry under the pointer in the document, and takes it back when the pointer leaves.
class KCmdFontPreviewer {
public:
    KCmdFontPreviewer();
    virtual ~KCmdFontPreviewer();

    void registerService(KxGalleryFontPreviewComboBox *box);
    void registerService(KComboBox *box);
    /// True when something was taken back.
    virtual bool endPreviewTrans();
    /// Gives it to the selection; false when there is nothing to give.
    virtual bool simulateTrigger(KGalleryModelAbstractItem *) { return false; }
    virtual bool simulateTrigger(const QString &) { return false; }

    /// False while the list is open, so that the box doesn't jump.
    bool isNeedUpdateCommand() const { return !m_popupOpen; }

private:
    void hover(const std::function<void()> &apply);
    void leavePopupShow();

    QVector<QMetaObject::Connection> m_links;
    std::function<void()> m_apply;
    KTransPreviewEx m_preview;
    bool m_popupOpen = false;
};

class KxFontComboboxCommand : public KxLegacyCommandBase_KCommand {
    Q_OBJECT
    Q_PROPERTY(QString zavCmd READ zavCmd WRITE setZavCmd)
    Q_PROPERTY(int minimumWidth READ minimumWidth WRITE setMinimumWidth)
    Q_PROPERTY(int fixedWidth READ fixedWidth WRITE setFixedWidth)
    Q_PROPERTY(QString verticalPolicy READ verticalPolicy WRITE setVerticalPolicy)
    Q_PROPERTY(QString horizontalPolicy READ horizontalPolicy WRITE setHorizontalPolicy)
public:
    Q_INVOKABLE KxFontComboboxCommand(QObject *host, QObject *parent);

    // Device pixels; set in unscaled ones.
    int minimumWidth() const { return m_minimum; }
    void setMinimumWidth(int width);
    virtual int fixedWidth() const { return m_fixed; }
    void setFixedWidth(int width);
    QString verticalPolicy() const { return m_vertical; }
    void setVerticalPolicy(const QString &policy) { m_vertical = policy; }
    QString horizontalPolicy() const { return m_horizontal; }
    void setHorizontalPolicy(const QString &policy) { m_horizontal = policy; }
    static QSizePolicy::Policy convertSizePolicy(const QString &name);

    QWidget *createPocketWidget(QWidget *parent) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void zavUpdate(IActionTarget *target) override;
    /// Gives the selection this font.
    virtual void triggerItem(const QString &family);

public Q_SLOTS:
    virtual void on_triggered(KGalleryModelAbstractItem *item);

protected:
    /// A font that had to be fetched can't be had.
    virtual void onFontMissing(const QString &) { }
    /// Connects a new box with the command.
    void initBox(KxGalleryFontPreviewComboBox *box);
    /// What the core command gets when it runs.
    void setChosenFont(const QString &font) { m_chosen = font; }

Q_SIGNALS:
    void comboBoxEditTextChange(const QString &text, bool force);
    void schemeFontChange(const QString &family, qint32 schemeIndex, bool force);

private:
    QString m_family, m_chosen, m_vertical, m_horizontal;
    int m_minimum = 0, m_fixed = 0;
};
