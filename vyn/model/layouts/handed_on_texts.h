#pragma once
#include "core/layer/model.h"

#include <QString>

#include <vector>

class VynIndividualShape;

/// Date, number, footer and header of layouts, slides and notes say the same as on their master, until somebody writes
/// something else there. Used by the shapes of a master or layout, for the time of one transaction.
class HandedOnTexts {
public:
    /// Before the text of a placeholder changes.
    void remember(VynIndividualShape *source);
    /// Gives the new texts to all that said the same as the old ones.
    void handOn();

private:
    struct Text {
        ObjectRef<VynIndividualShape> source;
        QString before;
        std::vector<ObjectRef<VynIndividualShape>> followers;
    };
    std::vector<Text> m_texts;
};
