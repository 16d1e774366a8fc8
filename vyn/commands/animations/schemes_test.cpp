/*
 * Checks that a scheme given to one slide can be spread to its master and the other slides, and
 * that one undo takes the spreading back.
 */
#include "vyn/commands/animations/schemes.h"

#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

struct AnimationSchemesTest : WindowTest { };

TEST_F(AnimationSchemesTest, slidesFollowTheirMaster)
{
    constexpr int Compress = 16; // has a transition, too
    for (int i = 1; i <= 2; ++i)
        addSlide(second, i, oldapi::vyLayoutObject);
    const auto slide = [&](int index) { return second->model()->slides()->item(index); };
    selection::info()->SelectSlide(slide(0), 0);
    ASSERT_EQ(S_OK, animations::applyScheme(Compress));
    EXPECT_EQ(Compress, animations::selectedScheme());
    EXPECT_EQ(0, recognizeAnimationScheme(slide(1)));
    selection::info()->SelectSlide(slide(1), 1);
    EXPECT_EQ(-1, animations::selectedScheme()) << "two schemes";

    selection::info()->SelectSlide(slide(0), 0);
    // Both ways of spreading start from the same state, with the scheme on the first slide alone,
    // because the undo at the end of a turn brings that back.
    for (HRESULT (*spread)() : { animations::applySchemeToAll, animations::applySchemeToMaster }) {
        ASSERT_EQ(S_OK, spread());
        EXPECT_EQ(Compress, recognizeAnimationScheme(slide(0)));
        EXPECT_EQ(Compress, recognizeAnimationScheme(slide(1)));
        // The transition is passed on by a step of its own, so it is compared apart from the
        // scheme.
        EXPECT_EQ(slideTransition(slide(0)).effect, slideTransition(slide(1)).effect);
        second->undo().Undo(0, 1);
        EXPECT_EQ(0, recognizeAnimationScheme(slide(1)));
    }
}
