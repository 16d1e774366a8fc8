#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/text/text_format.h"

#include <QColor>

struct IKActionSettingImpl;
struct IKActionSettingsImpl;
struct IKHyperlink;

/// The format of characters on slides, which may lead somewhere or do something when they are clicked.
class KVynTextFont : public KTextFontBase {
public:
    HRESULT Clone(KTextFontBase **out) override;
    bool GetHlinkClr(QColor *color) override;
    bool GetFolHlinkClr(QColor *color) override;
    bool GetHlinkUnderline(int &on) override;
    bool HasTextAction() override;
    bool TextActionTriggered() override;
    /// What clicks and the mouse do there; null for plain words.
    zbase::tv_stdptr<IKActionSettingsImpl> actions();
    /// Where a click leads; null when it leads nowhere.
    zbase::tv_stdptr<IKHyperlink> link();
    /// Instead of that of links, which can't be seen there.
    void giveLinkColorOfText();
    void markFollowed();

protected:
    void copyTo(KTextFontBase *copy) const;

private:
    zbase::tv_stdptr<IKActionSettingImpl> action(int kind);
};

/// What is laid out while it lives has links as if nobody had followed them: on paper that means nothing.
class UnfollowedLinks {
public:
    UnfollowedLinks();
    ~UnfollowedLinks();
    UnfollowedLinks(const UnfollowedLinks &) = delete;

private:
    const bool m_outer;
};

HRESULT createVynTextFont(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language, KTextFontBase **out);

/// How notes look below a slide, whatever their formats say: as part of the window.
struct NotesTextLook {
    int fontSize = 12; ///< points
    int lineSpacing = 18;
    QColor color; ///< invalid: as the window's text
    QColor colorOnDark; ///< beside a running show, whatever the look of the program
    int leftGap = 10, topGap = 6; ///< pixels

    /// Windows lie above the models and say it here.
    static NotesTextLook &current();
};

/// The colour of the window's own texts, as runs hold it; borrowed.
ZVALUE windowTextFill();
/// The font table's id of a family; negative: none.
int fontIdOf(IKFontTable *table, const QString &family);

/// Characters of which a pane says some properties itself, whatever their formats say.
class KPaneTextFont : public KVynTextFont {
public:
    ZVALUE GetPropA(uint32_t id, int *inherited) override;
    ZVALUE GetProp2(uint32_t id, int *inherited, int *isDefault) override;

protected:
    virtual bool fixedProp(uint32_t id, ZVALUE &value) = 0;

private:
    bool isBroughtFont(uint32_t id);
};

class KVynNotespageTextFont : public KPaneTextFont {
public:
    HRESULT Clone(KTextFontBase **out) override;
    void setOnDark(bool isOnDark) { m_isOnDark = isOnDark; }

protected:
    bool fixedProp(uint32_t id, ZVALUE &value) override;

private:
    bool m_isOnDark = false;
};

class KVynNotespageTextPara : public KTextParaBase {
public:
    ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) override;
};
