#include "foundation/FdtEnumTexts.h"

namespace {

TEST(FdtEnumTexts, UnknownValuesGiveTheDefaultOfTheirEnumeration) {
    EXPECT_EQ(CommunicationErrorToString(11), u"sequenceTimeExpired");
    EXPECT_EQ(CommunicationErrorToString(0), u"");
    EXPECT_EQ(MessageTypeToString(MessageType{99}), u"messageInformation");
    EXPECT_EQ(MessageButtonsToString(MessageButtons{-1}), u"buttonsOk");
    EXPECT_EQ(OperationPhaseToString(0), u"notSupported");
    EXPECT_EQ(UserLevelToString(-1), u"observer");
    EXPECT_EQ(DataSetStateToString(DataSetState{4}), u"default");
    EXPECT_EQ(FdtVersionToString(1), u"Fdt 1.2.1");
    EXPECT_EQ(FdtVersionToString(2), u"Fdt 1.2");
    EXPECT_EQ(ApplicationIdToString(16), u"fdtNetworkManagement");
    EXPECT_EQ(DataTypeToString(21), u"");
}

TEST(FdtEnumTexts, ReadBackWhatTheFrameAnswers) {
    EXPECT_EQ(MessageResultFromString(u"nobutton"), MessageResult::NoButton);
    EXPECT_EQ(MessageResultFromString(u"buttonAbort"), MessageResult::Abort);
    EXPECT_EQ(MessageResultFromString(u"buttonOk"), MessageResult::Ok);
    EXPECT_EQ(MessageButtonToString(DefaultButton::Cancel), u"buttonCancel");
    EXPECT_EQ(UserLevelFromString(u"planningEngineer"), 3);
    EXPECT_EQ(UserLevelFromString(u"Operator"), 0);
    EXPECT_EQ(OperationPhaseFromString(u"notSupported"), 0);
    EXPECT_EQ(DataSetStateFromString(u"allDataLoaded"), DataSetState::AllDataLoaded);
    EXPECT_EQ(LogLevelFromString(u"LOG_LEVEL_TRACE"), LogLevel::Trace);
    EXPECT_EQ(LogLevelFromString(u"3"), LogLevel::Error);
}

}  // namespace
