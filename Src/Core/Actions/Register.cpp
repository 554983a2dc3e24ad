namespace Brantex { void RegisterCoreActions() {} }
