#pragma once
#include "vyn/model/text/placeholder_text_frame.h"

/// An empty text that looks as a level of a master's text styles says; formats that it gets go to that level. It stands in
/// for placeholders that the master lacks, and for plain text. Nobody shows or saves it.
class VynStyleSample : public VynPlaceholderTextFrame {
public:
    /// type: TextTypeTitle and so on; TextTypeOther for the plain text of the whole presentation. level: from 0.
    static ObjectRef<VynStyleSample> create(ISlideBase *master, TextStyleType type, int level);

    bool isPlaceHolder() const override { return true; }
    /// Made when new.
    zav::KStyleSheet *sheet() const;
    QList<zav::KStyleSheet *> getTextStyleSheets() override;
    AbstractContext *getActiveContext() override { return nullptr; }
    void notifyModelChanging(unsigned hint) override;
    /// All texts that follow the style look different.
    void notifyModelChanged(unsigned hint) override;

private:
    VynStyleSample(AbstractModel *place, TextStyleType type);
    ~VynStyleSample() override;

    const ObjectRef<AbstractModel> m_place;
    const TextStyleType m_type;
};
