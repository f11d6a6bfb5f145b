-- A first session: the database is an ordinary SQLite file, the statements are those of the HRX server.
CREATE TABLE CUSTOMER (ID INTEGER, AGE SMALLINT, JOB VARCHAR(30), BALANCE DECIMAL(9,2), SINCE DATE);
INSERT INTO CUSTOMER VALUES
  (1, 34, 'baker',   1250.50, '2019-04-01'),
  (2, 58, 'teacher',  310.00, '2001-09-15'),
  (3, 27, NULL,        -20.75, '2024-01-31');

SELECT 'The columns of CUSTOMER, as the catalog of the server tells them:';
SELECT NAME, COLTYPE, LENGTH, SCALE FROM SYSVYK.SYSCOLUMNS WHERE TBNAME = 'CUSTOMER' ORDER BY COLNO;

-- The extender's settings are variables of the server process. From here on it traces its calls.
CALL qrv_spSetenv('QRV_JW_TRACELEVEL', 'BASIC');
SELECT 'The settings of the extender:';
CALL qrv_spGetenv(?);

-- Where a mining task reports how far it is. Another session cancels a task with this table and its call id; a task
-- that does not run is left alone.
CREATE TABLE PROGRESS (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER,
  KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER,
  QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, MESSAGE VARCHAR(1000),
  CANCELREQUEST INTEGER);
CALL qrv_spCancelRequest('PROGRESS', x'00000000000000000000000000000000000001');
SELECT 'Cancel requests, without a running task: ' || COUNT(*) FROM PROGRESS;
