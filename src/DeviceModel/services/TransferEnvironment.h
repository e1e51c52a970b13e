// What an upload and a download work with. A transfer needs all of it but the audit trail; without an
// identification service no device passes for the expected one, and nothing is transferred.
#pragma once

class CHartAccessSynchron;
class IAuditTrailSink;
class ICommonServices;
class ICommunication;
class IContainerServices;
class IDTMNotification;
class IDTMStatus;
class IDataSetPublisher;
class IIdentificationService;
class IParameters;

struct CUpDownLoadEnvironment {
    ICommunication& communication;
    IParameters& parameters;
    ICommonServices& commonServices;
    IDTMNotification* notification = nullptr;
    IIdentificationService* identificationService = nullptr;
    IDTMStatus* dtmStatus = nullptr;
    IDataSetPublisher* persistenceManager = nullptr;
    IAuditTrailSink* auditTrailSink = nullptr;
    IContainerServices* containerServices = nullptr;
    CHartAccessSynchron* hartAccess = nullptr;  // a transfer stays with the device that it finds there
};
