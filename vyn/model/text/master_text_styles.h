#pragma once
// Formats of masters and layouts: what is written into them goes to the styles of all levels that they cover.
#include "core/text/text_format.h"
#include "vyn/model/text/master_text.h"

/// Made for one request; later edits of the text do not move it.
class KVynTextStyleBase {
public:
    KVynTextStyleBase(KVynTextStreamMasterBase *text, const TxBeanGCPRange &range);

protected:
    HRESULT write(uint32_t id, ZVALUE value, bool isPara) const;
    HRESULT remove(uint32_t id, bool isPara) const;
    /// The text's own list styles, and not a master's, say it.
    bool isOwn(uint32_t id, bool isPara) const;
    void listProps(QList<uint32_t> &ids, bool isPara) const;

    zbase::tv_stdptr<KVynTextStreamMasterBase> m_text;
    TxBeanGCPRange m_textRange;
    std::set<int> m_levels;

private:
    void clearInText(uint32_t id, bool isPara) const;
};

class KVynTextFontStyle : public KTextFontBase, public KVynTextStyleBase {
public:
    using KVynTextStyleBase::KVynTextStyleBase;

    int IsFontStyle() override { return 1; }
    /// Nothing is left to store in the text, except what marks an equation or a language.
    zav::KPropertyBag *GetProperty() override;
    ZVALUE GetPropA(uint32_t id, int *inherited) override;
    HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) override;
    HRESULT ClearProp(uint32_t id) override;
    int GetSelfProps(QList<uint32_t> &ids) override;
    HRESULT Clone(KTextFontBase **out) override;

private:
    /// What was written is what shows.
    void refresh(uint32_t id);

    zav::KPropertyBagRef m_letters { getDefaultTextPropTable() };
};

class KVynTextParaStyle : public KTextParaBase, public KVynTextStyleBase {
public:
    using KVynTextStyleBase::KVynTextStyleBase;

    int IsPapStyle() override { return 1; }
    /// Which level a paragraph stands for is its own; everything else is the level's.
    zav::KPropertyBag *GetProperty() override { return m_outlineSet ? m_bag.get() : nullptr; }
    ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) override;
    HRESULT SetPropA(uint32_t id, ZVALUE value, int flag) override;
    HRESULT ClearProp(uint32_t) override { return E_NOTIMPL; }
    HRESULT Clone(KTextParaBase **out) override;

private:
    void refresh(uint32_t id);

    bool m_outlineSet = false;
};
