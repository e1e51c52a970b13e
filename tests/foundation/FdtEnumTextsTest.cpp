/*
 * Turns enumeration values into their FDT texts and back, above all for input that matches
 * nothing. In the cases here neither direction reports an error; a default comes back that depends
 * on the enumeration. Code that must notice a wrong text can't rely on these functions for it.
 */
#include "foundation/FdtEnumTexts.h"

namespace {

TEST(FdtEnumTexts, UnknownValuesGiveTheDefaultOfTheirEnumeration) {
    EXPECT_EQ(CommunicationErrorToString(CommunicationError::SequenceTimeExpired), u"sequenceTimeExpired");
    EXPECT_EQ(CommunicationErrorToString(CommunicationError::None), u"");
    // The enumerations have a fixed underlying type, so 99 or -1 is a legal value even without a
    // name.
    EXPECT_EQ(MessageTypeToString(MessageType{99}), u"messageInformation");
    EXPECT_EQ(MessageButtonsToString(MessageButtons{-1}), u"buttonsOk");
    EXPECT_EQ(OperationPhaseToString(OperationPhase::None), u"notSupported");
    EXPECT_EQ(UserLevelToString(UserLevel{-1}), u"observer");
    EXPECT_EQ(DataSetStateToString(DataSetState{4}), u"default");
    EXPECT_EQ(FdtVersionToString(FdtVersion::Fdt_1_2_1), u"Fdt 1.2.1");
    EXPECT_EQ(FdtVersionToString(FdtVersion{2}), u"Fdt 1.2");
    EXPECT_EQ(ApplicationIdToString(ApplicationId::NetworkManagement), u"fdtNetworkManagement");
    EXPECT_EQ(DataTypeToString(21), u"");
}

TEST(FdtEnumTexts, ReadBackWhatTheFrameAnswers) {
    EXPECT_EQ(MessageResultFromString(u"nobutton"), MessageResult::NoButton);
    EXPECT_EQ(MessageResultFromString(u"buttonAbort"), MessageResult::Abort);
    EXPECT_EQ(MessageResultFromString(u"buttonOk"), MessageResult::Ok);
    EXPECT_EQ(MessageButtonToString(DefaultButton::Cancel), u"buttonCancel");
    EXPECT_EQ(UserLevelFromString(u"planningEngineer"), UserLevel::PlanningEngineer);
    // The capital letter makes this an unknown text, which gives the same default as an unknown
    // number.
    EXPECT_EQ(UserLevelFromString(u"Operator"), UserLevel::Observer);
    EXPECT_EQ(OperationPhaseFromString(u"notSupported"), OperationPhase::None);
    EXPECT_EQ(DataSetStateFromString(u"allDataLoaded"), DataSetState::AllDataLoaded);
    EXPECT_EQ(LogLevelFromString(u"LOG_LEVEL_TRACE"), LogLevel::Trace);
    // A digit isn't read as a level here: 3 gives the default, Error.
    EXPECT_EQ(LogLevelFromString(u"3"), LogLevel::Error);
}

}  // namespace
