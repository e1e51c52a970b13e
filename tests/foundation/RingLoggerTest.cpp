/*
 * Runs CRingLogger on real files in a temporary folder and compares the bytes it leaves. Nothing
 * is written until Configure accepts a configuration, and the first accepted one holds, so a test
 * that needs other settings makes another logger. Configure writes a head, and records follow in
 * the same file until it is full; then the next numbered file is used, and after the last one the
 * first again. Where no file can be used, lines go to the error output.
 */
#include "foundation/RingLogger.h"

#include <unistd.h>

#include <thread>

#include "frame/ManualClock.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/threads/Handles.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

class MarchClock final : public ManualClock {
    // Small values show the padding: hour 9 gets a blank, minute 7 and second 3 a zero, and 15
    // milliseconds become 015.
    SYSTEMTIME GetLocalTime() const override { return {2024, 3, 5, 9, 7, 3, 15}; }
};

class RingLogger : public testing::Test {
  protected:
    // The attributes go in as they are, so callers must pass valid XML.
    std::u16string Configuration(std::u16string_view attributes) const {
        return text::Format(u"<Configuration outFile=\"%s\" %s/>", folder_.In(u"dtm.log"), attributes);
    }
    std::string Read(std::u16string_view name) const { return files::ReadFile(folder_.In(name)).bytes; }
    void Fill(std::u16string_view name, size_t size) const {
        files::TextFile file;
        // A failed assertion leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(file.Open(folder_.In(name), true) && file.Write(std::u16string(size, u'x')));
    }

    TemporaryFolder folder_;
    MarchClock clock_;
    // Declared last, so it is destroyed before the clock and the folder it was using.
    CRingLogger logger_{clock_};
};

TEST_F(RingLogger, WritesNothingBeforeItIsConfigured) {
    EXPECT_FALSE(logger_.WriteLine(u"lost"));
    EXPECT_FALSE(logger_.Log(LogLevel::Error, u"", u"", u"lost", u""));
    for (const std::u16string& refused :
         {std::u16string(u"not XML"), std::u16string(u"<Configuration outFile=\"C:\\none\\dtm.log\"/>")})
        EXPECT_FALSE(logger_.Configure(refused));
    EXPECT_FALSE(logger_.IsEnabled(LogLevel::Error));
    // A refused configuration doesn't count as the first one, so a good one can still follow.
    // Lines from before are not kept for later.
    EXPECT_TRUE(logger_.Configure(Configuration(u"")));
    EXPECT_THAT(Read(u"dtm.log"), testing::Not(HasSubstr("lost")));
}

TEST_F(RingLogger, WritesAHeadAndThenRecords) {
    const std::u16string configuration = Configuration(u"logLevel=\"LOG_LEVEL_WARNING\"");
    ASSERT_TRUE(logger_.Configure(configuration));
    EXPECT_TRUE(logger_.Configure(Configuration(u"logLevel=\"5\"")));  // the first one holds
    EXPECT_TRUE(logger_.Log(LogLevel::Error, u"PV-101", u"where", u"what\nelse", u"why"));
    EXPECT_TRUE(logger_.Log(LogLevel::Warning, u"", u"", u"\u00E4", u""));
    EXPECT_FALSE(logger_.Log(LogLevel::Info, u"", u"", u"filtered", u""));

    // The thread id is that of the test itself, since records are written on the calling thread.
    const std::string prefix = "[2024-03-05  9:07:03.015] [TID=" + std::to_string(gettid()) + "] ";
    const std::string log = Read(u"dtm.log");
    EXPECT_TRUE(log.starts_with(prefix + "OS Name:                  "));
    EXPECT_THAT(log, HasSubstr("\r\n" + prefix + "OS Version:               "));
    const std::string program = text::ToUtf8(files::ExecutablePath());
    // The end of the file fixes the order: program, its version, the configuration as given, then
    // the records. Line breaks inside a record become CR LF too, an empty tag takes its comma with
    // it, and empty parts leave blank lines.
    EXPECT_THAT(log, EndsWith(prefix + "FrameApplicaion:          " + program + "\r\n" +         //
                              prefix + "FrameApplicaion Version:  \r\n" +                        //
                              prefix + text::ToUtf8(configuration) + "\r\n" +                    //
                              prefix + "Level: 1, PV-101\r\nwhere\r\nwhat\r\nelse\r\nwhy\r\n" +  //
                              prefix + "Level: 2\r\n\r\n\xC3\xA4\r\n\r\n"));
}

TEST_F(RingLogger, TakesItsLevelByNameOrNumber) {
    // Values out of range and an empty attribute give 1, while a missing attribute gives 2.
    const std::pair<std::u16string_view, int32_t> cases[] = {
        {u"logLevel=\"LOG_LEVEL_TRACE\"", 4},
        {u"logLevel=\"3\"", 3},
        {u"logLevel=\"7\"", 1},
        {u"logLevel=\"0\"", 1},
        {u"logLevel=\"\"", 1},
        {u"", 2},
    };
    for (const auto& [attribute, level] : cases) {
        CRingLogger logger;
        ASSERT_TRUE(logger.Configure(Configuration(attribute)));
        // Enabled at the level and disabled one above it pins the level exactly.
        EXPECT_TRUE(logger.IsEnabled(LogLevel{level})) << text::ToUtf8(attribute);
        EXPECT_FALSE(logger.IsEnabled(LogLevel{level + 1})) << text::ToUtf8(attribute);
    }
}

TEST_F(RingLogger, GoesRoundItsFiles) {
    Fill(u"dtm.log", 5000);
    Fill(u"dtm_1.log", 5000);
    ASSERT_TRUE(
        logger_.Configure(Configuration(u"truncate='1' maxSizeInBytes='5000' numberOfMaxLogFiles='3'")));
    // A record is written whole even if it passes the limit, and the change of file comes before
    // the next one. A joins the head in dtm.log, B goes to dtm_1.log, C to dtm_2.log, and D starts
    // dtm.log afresh, so A and the head are gone.
    for (const char16_t* record : {u"A", u"B", u"C", u"D"})  // each makes its file full
        ASSERT_TRUE(logger_.WriteLine(record + std::u16string(5000, u'x')));

    const std::pair<std::u16string_view, std::string> files[] = {
        {u"dtm.log", "D"}, {u"dtm_1.log", "B"}, {u"dtm_2.log", "C"}};
    for (const auto& [name, record] : files) {
        std::string content = Read(name);
        // Without the filler only the time, thread and letter remain. The pattern must match the
        // whole content, so a second record in a file would fail.
        std::erase(content, 'x');
        EXPECT_THAT(content, testing::MatchesRegex("\\[[^]]*\\] \\[TID=[0-9]+\\] " + record + "\r\n"));
    }
}

TEST_F(RingLogger, GoesOnInTheFirstFileWithRoom) {
    Fill(u"dtm.log", 2000);
    Fill(u"dtm_1.log", 500);
    // Without truncate the old content stays. At 2000 bytes dtm.log is over the limit of 1000 and
    // is passed by; dtm_1.log has room, so the head starts right after its 500 bytes.
    ASSERT_TRUE(logger_.Configure(Configuration(u"maxSizeInBytes='1000' numberOfMaxLogFiles='3'")));
    EXPECT_EQ(Read(u"dtm.log").size(), 2000u);
    EXPECT_EQ(Read(u"dtm_1.log").find("[2024-03-05"), 500u);
}

TEST_F(RingLogger, OnlyTheFileNameIsNumbered) {
    ASSERT_EQ(files::CreateFolders(folder_.In(u"v1.2")), files::ERROR_SUCCESS);
    Fill(u"v1.2\\log", 10);
    // The file has no extension but its folder has a dot. A search for the last dot in the whole
    // path would give v1_1.2\log. Ten bytes with a limit of ten already count as full.
    ASSERT_TRUE(logger_.Configure(
        text::Format(u"<Configuration outFile='%s' maxSizeInBytes='10' numberOfMaxLogFiles='2'/>",
                     folder_.In(u"v1.2\\log"))));
    EXPECT_TRUE(files::Exists(folder_.In(u"v1.2\\log_1")));
}

TEST_F(RingLogger, WritesToTheErrorOutputWithoutAFile) {
    // Capturing has to start before Configure, which writes the head. On this output lines end
    // with a plain line feed.
    testing::internal::CaptureStderr();
    EXPECT_TRUE(logger_.Configure(u"<Configuration outFile=''/>"));
    EXPECT_TRUE(logger_.WriteLine(u"no file"));
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(HasSubstr("OS Name:"), EndsWith("] no file\n")));

    testing::internal::CaptureStderr();
    CRingLogger full(clock_);
    // The head alone passes the limit of one byte and there is no further file, so the next line
    // goes to the error output.
    EXPECT_TRUE(full.Configure(Configuration(u"maxSizeInBytes='1' numberOfMaxLogFiles='0'")));
    EXPECT_TRUE(full.WriteLine(u"no next file"));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), EndsWith("] no next file\n"));
}

class RingLoggerThreads : public RingLogger {};

TEST_F(RingLoggerThreads, RecordsStayWholeWhileTheLogIsTurnedOn) {
    std::atomic<int> written = 0;
    std::vector<std::thread> writers;
    // The mark is captured by value because the loop variable changes while the threads run.
    for (const char16_t* mark : {u"a", u"b", u"c"})
        writers.emplace_back([&, mark] {
            // The first record that gets through ends this loop and isn't added to written.
            while (!logger_.Log(LogLevel::Error, mark, mark, mark,
                                mark)) {  // off until the other thread configures it
            }
            for (int i = 1; i < 100; ++i)
                written += logger_.Log(LogLevel::Error, mark, mark, mark, mark);
        });
    EXPECT_TRUE(logger_.Configure(Configuration(u"")));
    // The counter and the file are complete only once all writers are joined.
    for (std::thread& writer : writers)
        writer.join();
    EXPECT_EQ(written, 3 * 99);

    const std::string log = Read(u"dtm.log");
    size_t whole = 0;
    for (const std::string mark : {"a", "b", "c"}) {
        // Lines of another thread in between would break this sequence, and the record would not
        // be counted.
        const std::string record =
            "Level: 1, " + mark + "\r\n" + mark + "\r\n" + mark + "\r\n" + mark + "\r\n";
        for (size_t at = log.find(record); at != log.npos; at = log.find(record, at + 1))
            ++whole;
    }
    // Each thread writes the one record that ended its waiting and 99 more: 3 * 100.
    EXPECT_EQ(whole, 300u);
}

}  // namespace
