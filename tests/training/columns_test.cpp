/*
 * Prints two kinds of table, finds the pairs of neighbouring columns in them and asks the trained
 * judge whether each pair is read by rows or column by column. The sampler's own true order is
 * checked first, so a wrong label is told apart from a wrong judgement.
 */
#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "engine/face/zelk.h"
#include "host/page/tables/columns/column_judge.h"
#include "host/services/files.h"
#include "host/services/trained_file.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"
#include "training/columns/sampler.h"
#include "training/columns/sheet.h"
#include "training/columns/trainer.h"

namespace zelk::training {
namespace {

using Runs = std::vector<std::vector<std::u16string>>;  // what is read without a break

// Each inner list is a row here, since a staff list is read across.
const Runs staff = {{u"Name", u"Office", u"Place"},
                    {u"Edith Marlow", u"Treasurer", u"Upper Wickham"},
                    {u"Paul Renner", u"Head of the library", u"Station"},
                    {u"Anna Thorpe", u"Driver", u"Mill"},
                    {u"Giles Norwood", u"Clerk of works", u"Harbour"},
                    {u"Martha Lindley", u"Nurse", u"Old town"}};

// Each inner list is a column here, since one list is read to its end before the next.
const Runs lists = {{u"Kitchen", u"wooden spoons", u"a kettle", u"tea towels", u"two large pans", u"a bread knife"},
                    {u"Workshop", u"a hammer", u"nails, two boxes", u"wood glue"}};

// The steps are in pixels.
ColumnsPage page_of(const Runs& runs, Point within_run, Point between_runs) {
  // Both layouts come from the same loops, and only the steps decide whether a run goes across or
  // down. With steps of (500, 0) and (0, 60), entry 2 of run 1 stands at (1100, 160); with (0, 60)
  // and (700, 0), it stands at (800, 220).
  Sheet sheet({.font = test::sans}, test::sans_bold);
  sheet.begin_part();
  for (std::size_t run = 0; run < runs.size(); ++run)
    for (std::size_t entry = 0; entry < runs[run].size(); ++entry)
      sheet.set(runs[run][entry], 100 + run * between_runs.x + entry * within_run.x,
                100 + run * between_runs.y + entry * within_run.y, 0);
  return {std::move(sheet).print(1700, 700), {"a part"}};
}

TEST(Columns, TheTrainedJudgeReadsAStaffListByRowsAndTwoListsOneAfterTheOther) {
  // The judge is loaded from this folder, so it must be set before the judge is asked for.
  set_data_folder(test::source_folder() / "data");
  InitTarvo();
  InitRecognition();
  const auto* judge = learnt_from_data_folder<ColumnJudge>();
  ASSERT_TRUE(judge);
  for (const bool by_rows : {true, false}) {
    const ColumnsPage page = by_rows ? page_of(staff, {500, 0}, {0, 60}) : page_of(lists, {0, 60}, {700, 0});
    const ColumnsSample sample = sample_of(page, 0);
    Pieces pieces;
    // The pieces are pointers into the sample, which must therefore outlive them and the pairs
    // made from them.
    for (const TextPiece& piece : sample.pieces) pieces.push_back(&piece);
    const std::vector<ColumnPair> pairs = find_column_pairs(pieces, sample.rules);
    // Three columns make two neighbouring pairs, and two lists make one.
    ASSERT_EQ(pairs.size(), by_rows ? 2u : 1u);
    for (const ColumnPair& pair : pairs) {
      const std::optional<TrueOrder> order = true_order_of(pair, sample);
      ASSERT_TRUE(order);
      EXPECT_EQ(order->by_rows, by_rows);
      // Odds above 0 mean by rows. A missing answer counts as 0 and so as not by rows.
      EXPECT_EQ(judge->odds_of_rows(pair.inputs).value_or(0) > 0, by_rows);
    }
  }
  ShutdownRecognition();
  QuitTarvo();
  set_data_folder("");
}

}  // namespace
}  // namespace zelk::training
