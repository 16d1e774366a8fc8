#pragma once
// The pane that shows and edits how the selection looks. Pages by kind of selection, tabs by kind of property,
// groups that fold in the tabs. The program says which there are and adds its own.
#include "core/app/taskpane/format_types.h"
#include "core/app/taskpane/task_pane.h"
#include "core/drawing/format_item.h"

#include <QIcon>
#include <QWidget>

#include <bitset>

class KFitStackedWidget;
class KFormatTabBar;
class KxFormatGroupContent;
class KxGalleryFormatCombobox;
class QBoxLayout;
class QLabel;
class QScrollArea;
class QVBoxLayout;

class KxTpFormatCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxTpFormatCommand(QObject *host, QObject *parent);
    KxTaskPaneApiAdapter *requestApiAdapter(KxTaskPaneContainer *container, IKTaskPane *pane) override;
};

/// A group of the pane: a heading that folds its content, with a box of presets.
class KxFormatGroup : public QWidget {
    Q_OBJECT
public:
    enum State { Closed = 1, Open = 2 };

    /// Takes content and box over. A group without a content shows its box alone.
    static KxFormatGroup *create(uint64_t bit, const QString &title, KxFormatGroupContent *content, KxFormattingTp *pane,
        KxGalleryFormatCombobox *box = nullptr, bool collapsible = true);
    /// The widget, for the tab to own.
    QWidget *detach() { return this; }

    uint64_t bit() const { return m_bit; }
    KxFormatGroupContent *content() const { return m_content; }
    void setGroupState(int state);
    bool isOpen() const { return m_state == Open; }
    bool isCollapsible() const { return m_collapsible; }

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    KxFormatGroup(uint64_t bit, const QString &title, KxFormatGroupContent *content, KxGalleryFormatCombobox *box, bool collapsible);
    int headingHeight() const;

    uint64_t m_bit;
    QString m_title;
    KxFormatGroupContent *m_content;
    State m_state = Closed;
    bool m_collapsible;
    bool m_isPressed = false; ///< its heading
};

/// The controls of a group. They are made when the group opens first, and read their values with each update.
class KxFormatGroupContent : public QWidget {
    Q_OBJECT
public:
    explicit KxFormatGroupContent(KxFormattingTp *pane, QWidget *parent = nullptr);
    ~KxFormatGroupContent() override;

    virtual bool isGroupContentEnabled() { return true; }
    virtual void initUi() { m_initialised = true; }
    virtual void onTaskPaneDisable() { }
    FormatOptionType optionPaneType() const;
    KxFormattingTp *pane() const { return m_pane; }
    bool isInitialised() const { return m_initialised; }
    /// What the page is about; null when there is nothing.
    virtual FormatTargetPtr target(bool forChange = false) const;
    /// Several tables take no formats together.
    bool hasTarget() const;
    /// One undo step; within an open one it only gives that its name.
    void change(const QString &step, FormatReach reach, const std::function<void(FormatItem &)> &edit);

public Q_SLOTS:
    virtual void onUpdateDataRequest() { }

protected:
    void showEvent(QShowEvent *event) override;
    KxFormattingTp *m_pane;
    bool m_initialised = false;
};

/// A tab of a page.
class KxFormatProperty : public QWidget {
    Q_OBJECT
public:
    enum FCS_Control_State { Normal = 0, Hovered = 1, Selected = 2, Disabled = 3 };

    explicit KxFormatProperty(QWidget *parent);

    virtual FormatPropertyType type() const = 0;
    virtual QString text() const { return tr(rawText()); }
    virtual const char *rawText() const = 0;
    virtual QIcon icon(FCS_Control_State state) const = 0;

    virtual void addFillLine(KxFormattingTp *pane);
    virtual void addFill(KxFormattingTp *pane);
    virtual void addLine(KxFormattingTp *pane);
    /// Shadow, reflection, glow and soft edges.
    virtual void addEffects(KxFormattingTp *pane);
    virtual void addShadow(KxFormattingTp *pane);
    virtual void addReflection(KxFormattingTp *pane);
    virtual void addGlow(KxFormattingTp *pane);
    virtual void addSoftEdges(KxFormattingTp *pane);
    virtual void add3D(KxFormattingTp *pane);
    virtual void addTextTransform(KxFormattingTp *pane);
    virtual void addSize(KxFormattingTp *pane);
    virtual void addSizeProperties(KxFormattingTp *pane);
    virtual void addTextBox(KxFormattingTp *pane);
    virtual void addTextboxProperties(KxFormattingTp *pane) { addTextBox(pane); }
    virtual void addAltText(KxFormattingTp *pane);
    virtual void addPicEffects(KxFormattingTp *pane);

    FormatOptionType optionPaneType() const { return m_option; }
    void setOptionPaneType(FormatOptionType type) { m_option = type; }
    bool isTextPage() const { return m_option == FormatOptionText || m_option == FormatOptionChartText; }

    void addGroup(QWidget *group);
    /// The groups that the tab has, and which of them this selection uses.
    const std::bitset<64> &addedGroups() const { return m_added; }
    void setGroupEnabledMask(std::bitset<64> mask) { m_enabled = mask; }
    std::bitset<64> getGroupVisibleMask() const { return m_visible; }
    void setGroupVisibleMask(std::bitset<64> mask) { m_visible = mask; }
    virtual void refreshGroupStateMask();

protected:
    /// Makes a group once and marks it as used now.
    void useGroup(KxFormattingTp *pane, uint64_t bit, const char *title, const GUID &content, const char *name,
        const std::function<KxGalleryFormatCombobox *(KxFormatGroupContent *)> &box = {});

private:
    QVBoxLayout *m_layout;
    FormatOptionType m_option = FormatOptionNone;
    std::bitset<64> m_added, m_enabled, m_visible;
};

class KxFormatProperty_FillAndLine : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyFillLine; }
    const char *rawText() const override { return QT_TR_NOOP("Fill & Line"); }
    QIcon icon(FCS_Control_State state) const override;
};
class KxFormatProperty_Effects : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyEffects; }
    const char *rawText() const override { return QT_TR_NOOP("Effects"); }
    QIcon icon(FCS_Control_State state) const override;
};
class KxFormatProperty_SizePro : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertySize; }
    const char *rawText() const override { return QT_TR_NOOP("Size & Properties"); }
    QIcon icon(FCS_Control_State state) const override;
};
class KxFormatProperty_Picture : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyPicture; }
    const char *rawText() const override { return QT_TR_NOOP("Picture"); }
    QIcon icon(FCS_Control_State state) const override;
};
class KxFormatProperty_TextBox : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyTextBox; }
    const char *rawText() const override { return QT_TR_NOOP("Textbox"); }
    QIcon icon(FCS_Control_State state) const override;
};
class KxFormatProperty_Chart : public KxFormatProperty {
    Q_OBJECT
public:
    using KxFormatProperty::KxFormatProperty;
    FormatPropertyType type() const override { return FormatPropertyChart; }
    const char *rawText() const override { return QT_TR_NOOP("Chart"); }
    QIcon icon(FCS_Control_State state) const override;
};

/// A page: what can be said about one kind of selection.
class KxFormatOption : public QWidget {
    Q_OBJECT
public:
    explicit KxFormatOption(QWidget *pane);

    virtual FormatOptionType type() const = 0;
    virtual QString text() const { return tr(rawText()); }
    virtual const char *rawText() const = 0;
    virtual bool hasPopup() const { return false; }
    virtual void showPopup(QWidget *parent, const QRect &rect, const QPoint &point) { }
    /// Null for kinds that the page has no tab for.
    virtual KxFormatProperty *createProperty(FormatPropertyType type);

    /// Made on first call.
    KxFormatProperty *getProperty(FormatPropertyType type);
    void addProperty(KxFormatProperty *property);
    const QList<KxFormatProperty *> &properties() const { return m_shown; }
    void showProperty(FormatPropertyType type);
    /// Shows the tabs that have something to say now.
    void updateTabs();

private:
    QHash<int, KxFormatProperty *> m_properties;
    QList<KxFormatProperty *> m_shown;
    KFormatTabBar *m_tabs;
    QLabel *m_title;
    KFitStackedWidget *m_stack;
};

class KxFormattingTp : public QWidget {
    Q_OBJECT
public:
    KxFormattingTp(KxTpFormatCommand *command, QWidget *parent, IFormatFactory *factory);
    ~KxFormattingTp() override;

    FormatTypes formatTypes() const { return m_types; }
    KxTpFormatCommand *command() const { return m_command; }

    /// What the pane is about. False: it has nothing to show.
    virtual bool taskpaneUpdate(IUnknown *environment, IUnknown *object);
    virtual FormatTypes _gatherFormatTypes();
    /// True when pages and groups must be chosen anew.
    virtual bool _refreshFormatTypes();
    virtual bool _updateUi();
    /// Null for kinds that the pane doesn't have.
    virtual KxFormatOption *_createOption(FormatOptionType type) { return nullptr; }
    /// Of the row below the pages.
    virtual void _setButtonsVisible(bool visible);
    virtual void clear();

    KxFormatOption *_getOption(FormatOptionType type);
    void _addOption(KxFormatOption *option);
    const QList<KxFormatOption *> &options() const { return m_options; }
    void setActiveOption(int index);
    void formatTypeChanged(FormatTypes types) { m_types = types; }
    /// Everything grey and no selection held.
    void disable();
    /// What a page formats; null when there is nothing.
    virtual FormatTargetPtr target(FormatOptionType option, bool forChange);
    /// An element of a chart is selected, which its chart places.
    virtual bool isChartItem() const { return false; }
    /// The page that works on what a group shows.
    QBoxLayout *buttonRow() const { return m_buttons; }

    /// Makes the content of a group. The out-value is null before, or what a subclass put there already.
    virtual HRESULT QueryContent(const GUID &id, FormatPropertyType type, KxFormatGroupContent **out);

Q_SIGNALS:
    void updateDataRequest();

protected:
    zbase::tv_stdptr<IUnknown> m_object, m_environment;
    FormatTypes m_types;

private:
    /// Whether the page has something to say about the selection.
    bool fits(const KxFormatOption *option) const;

    QPointer<KxTpFormatCommand> m_command;
    IFormatFactory *m_factory;
    QHash<int, KxFormatOption *> m_made;
    QList<KxFormatOption *> m_options;
    KFormatTabBar *m_tabs;
    KFitStackedWidget *m_pages;
    QScrollArea *m_area;
    QBoxLayout *m_buttons;
};
