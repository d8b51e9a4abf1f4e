/*
 * Reads a score cell and writes it again with localMark absent, null or filled; the text must stay
 * the same, so the three cases remain distinct.
 */
#include <gtest/gtest.h>

#include "results/ScoreReview.h"

TEST(ScoreReview, TellsADeletedMarkFromNone)
{
    for (std::string_view mark : { "", R"("localMark":null,)", R"("localMark":"7.500",)" }) {
        auto const text = R"({"programId":"","programLabel":"","performanceId":"","pairLabel":"","assignmentId":"","judgeLabel":"","elementId":"","elementLabel":"","versions":[null,"8.000"],)"
            + std::string(mark) + R"("conflicted":true,"revision":""})";
        EXPECT_EQ(json::write(json::read<DesktopScoreCell>(text).value()), text);
    }
}
