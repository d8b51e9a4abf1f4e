// Runs in the page before its own scripts. Gives it the one way into the program:
//   trevalon.invoke(name, arguments object or Uint8Array, { headers }) -> promise of the command's answer
//   trevalon.readTimeZone(name) -> promise of the changes of the zone's clocks
//   trevalon.setClosingQuestion(question): what the window asks its user when the page doesn't want to be closed
(() => {
    const waitingCalls = new Map();

    const connection = new Promise((connected) => {
        new QWebChannel(qt.webChannelTransport, ({ objects: { program } }) => {
            program.answered.connect((call, succeeded, json) => {
                const { resolve, reject } = waitingCalls.get(call);
                waitingCalls.delete(call);
                (succeeded ? resolve : reject)(JSON.parse(json));
            });
            connected(program);
        });
    });

    // Files cross fastest in slices of this size.
    const sliceSize = 24 << 10;

    const toBase64 = (bytes) => btoa(String.fromCharCode.apply(null, bytes));

    async function invoke(name, args = {}, { headers = {} } = {}) {
        const program = await connection;
        const call = crypto.randomUUID();
        const hasBody = args instanceof Uint8Array;
        if (hasBody)
            for (let start = 0; start < args.length; start += sliceSize)
                program.receive_body(call, toBase64(args.subarray(start, start + sliceSize)));
        return new Promise((resolve, reject) => {
            waitingCalls.set(call, { resolve, reject });
            program.run_command(call, name, hasBody ? '' : JSON.stringify(args), hasBody, headers);
        });
    }

    async function readTimeZone(name) {
        const program = await connection;
        return new Promise((resolve) => program.read_time_zone(name, resolve));
    }

    async function setClosingQuestion(question) {
        (await connection).set_closing_question(question);
    }

    window.trevalon = Object.freeze({ invoke, readTimeZone, setClosingQuestion });
})();
