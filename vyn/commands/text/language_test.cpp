/*
 * Checks toChineseScript both ways on pairs where the neighbours decide the letter, as 发 turns
 * into 髮 in 頭髮 but into 發 in 發現; without context only the length must stay.
 */
#include "vyn/commands/text/language.h"

#include <gtest/gtest.h>

TEST(Chinese, wordsDecideWhichLetterStoodThere)
{
    const struct {
        const char *simplified, *traditional;
    } cases[] = { { "头发发现", "頭髮發現" }, { "干净的干部", "乾淨的幹部" }, { "皇后后来 ABC", "皇后後來 ABC" },
        { "学习《日本語の授業》，练习", "學習《日本語の授業》，練習" } };
    for (const auto &c : cases) {
        EXPECT_EQ(c.traditional, toChineseScript(c.simplified, ChineseScript::Traditional, true));
        EXPECT_EQ(c.simplified, toChineseScript(c.traditional, ChineseScript::Simplified, true));
        EXPECT_EQ(QString(c.simplified).size(), toChineseScript(c.simplified, ChineseScript::Traditional, false).size());
    }
}
