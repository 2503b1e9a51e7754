/*
 * Checks that asking for an unknown effect id gives a null pointer.
 */
#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"

#include <gtest/gtest.h>

TEST(EffectManager, KnowsNoEffectForAStrangeId) {
    EXPECT_EQ(CRaAudioEffectManager::Instance().GetEffect({1, 2, 3, 4, {5}}), nullptr);
}
