-- The settings of the server process: only the extender's own can be changed, NULL removes one.
CALL qrv_spSetenv('QRV_EXAMPLE', 'first');
CALL qrv_spSetenv('QRV_EMPTY', '');
SELECT '-- Settings of the server process';
CALL qrv_spGetenv(?);
CALL qrv_spSetenv('QRV_EXAMPLE', NULL);
SELECT '-- NULL removes one';
CALL qrv_spGetenv(?);
SELECT '-- Only the extender''s own can be changed, and only by their names';
CALL qrv_spSetenv('PATH', '/tmp');
CALL qrv_spSetenv(NULL, 'x');

-- A task that runs has written its start row. Only such a task is cancelled: a second row is its end.
INSERT INTO PROGRESS (CALLID, PROCNAME) VALUES (x'01000000000000000000000000000000000000', 'DM_buildClusModel');
CALL qrv_spCancelRequest('PROGRESS', x'02000000000000000000000000000000000000');
SELECT '-- The wrong call id changes nothing: rows';
SELECT COUNT(*) FROM PROGRESS;
CALL qrv_spCancelRequest('PROGRESS', x'01000000000000000000000000000000000000');
SELECT '-- A task that runs is cancelled: procedure | request | has a time';
SELECT PROCNAME, CANCELREQUEST, TIMESTMP IS NOT NULL FROM PROGRESS;
INSERT INTO PROGRESS (CALLID, PROCNAME) VALUES (x'01000000000000000000000000000000000000', 'its end'), (NULL, 'no id');
CALL qrv_spCancelRequest('PROGRESS', x'01000000000000000000000000000000000000');
CALL qrv_spCancelRequest('PROGRESS', NULL);
SELECT '-- Requests so far: 0 for this task, which is not cancelled again, and 1 for one without a call id';
SELECT CALLID IS NULL FROM PROGRESS WHERE CANCELREQUEST = 1;
SELECT '-- No progress table';
CALL qrv_spCancelRequest(NULL, x'01000000000000000000000000000000000000');
CALL qrv_spCancelRequest('NOWHERE', x'01000000000000000000000000000000000000');

SELECT '-- A table that cannot be read is a failure, not a task that has ended';
CREATE VIEW BROKEN AS SELECT * FROM PROGRESS WHERE abs(-9223372036854775807 - 1) > 0;
CALL qrv_spCancelRequest('BROKEN', x'01000000000000000000000000000000000000');
