// The page that a batch runs on, and the one that leads a load action's batch there.
#include "engine/panel/pages/system/batch_page.h"

#include "engine/panel/frame/batch_thread.h"
#include "engine/panel/frame/panel_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kFirstMessageRow = 2;

void prepareForBatch (PageContext& context, PageNumber page)
{
    if (engineLogWants (kPanelLogLevel))
        logPanelStep ({ "CoreDsif sets batch event: ", intToText (int (page)) });

    context.valueFields.create (0);
}
} // namespace

// Whatever fails here, the batch must run: somebody may be waiting for its report.
void BatchPage::setUp (PageContext& context)
{
    context.batchThread.messages().clear();
    attempt ("batch page",
             [&]
             {
                 prepareForBatch (context, number);
                 context.handle.setbv (CommandId::clearMessages);
             });
    context.batchThread.runBatch (context.shared.batchPriority);
}

void BatchPage::handle (PageContext& context)
{
    auto& screen = context.screen;
    screen.blankArea (Font::normal, 0, 0, screen.columns, screen.rows);
    screen.writeAt (padRight ("  BatchMode", screen.columns, ' '), 0, 0, Font::inverse);

    std::array<CoreString, BatchThread::kMessageRows> messages;
    context.batchThread.messages().copyLines (messages);
    for (auto row = kFirstMessageRow; const auto& message : messages)
        screen.writeAt (message, 0, row++);

    const auto status = context.handle.getbs (TextId::messageLine, element (0));
    screen.writeAt (padRight (status, screen.columns, ' '), 0, screen.rows - 1, Font::inverse);
}

void ReloadPage::setUp (PageContext& context)
{
    context.leave (page_word::batch);
    prepareForBatch (context, PageNumber::reload);
}
} // namespace vorlan
