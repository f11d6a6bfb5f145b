-- The settings of the server process: only the extender's own can be changed, NULL removes one.
CALL qrv_spSetenv('QRV_EXAMPLE', 'first');
CALL qrv_spSetenv('QRV_EMPTY', '');
CALL qrv_spGetenv(?);
CALL qrv_spSetenv('QRV_EXAMPLE', NULL);
CALL qrv_spGetenv(?);
CALL qrv_spSetenv('PATH', '/tmp');
CALL qrv_spSetenv(NULL, 'x');

-- A task that runs has written its start row. Only such a task is cancelled.
INSERT INTO PROGRESS (CALLID, PROCNAME) VALUES (x'01000000000000000000000000000000000000', 'DM_buildClusModel');
CALL qrv_spCancelRequest('PROGRESS', x'02000000000000000000000000000000000000');
SELECT COUNT(*) FROM PROGRESS;
CALL qrv_spCancelRequest('PROGRESS', x'01000000000000000000000000000000000000');
SELECT PROCNAME, CANCELREQUEST, TIMESTMP IS NOT NULL FROM PROGRESS;
CALL qrv_spCancelRequest(NULL, x'01000000000000000000000000000000000000');
CALL qrv_spCancelRequest('NOWHERE', x'01000000000000000000000000000000000000');

-- A table that cannot be read is a failure, not a task that has ended.
CREATE VIEW BROKEN AS SELECT * FROM PROGRESS WHERE abs(-9223372036854775807 - 1) > 0;
CALL qrv_spCancelRequest('BROKEN', x'01000000000000000000000000000000000000');
